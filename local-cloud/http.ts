// What every service shares: an HTTP server that browsers on other origins may call, with a journal and faults.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { redact } from '#core/records/redact';
import type { Clock } from './clock.ts';

export type Handler = (request: IncomingMessage, response: ServerResponse, url: URL) => unknown;

export interface Entry {
  at: string;
  service: string;
  method: string;
  path: string;
  /** Names only. */
  headers: string[];
  /** Whose token it carried. */
  caller?: string;
  /** Without secrets. */
  body?: unknown;
  status?: number;
}

/** The next requests that match fail or are late. */
export interface Fault {
  service?: string;
  /** Part of `METHOD /path`. */
  match?: string;
  status?: number;
  body?: unknown;
  /** Milliseconds. */
  delay?: number;
  /** Cuts the connection, as if the cloud were away. */
  drop?: boolean;
  /** How many requests it hits. Without it the cloud is away until the faults are cleared: what is running, like a live query, ends as well. */
  times?: number;
}

/** Rather than just a delay. */
export const isOutage = ({ drop, status }: Fault): boolean => !!drop || !!status;

const hits = ({ service, match }: Fault, name: string, line: string) => (!service || service === name) && (!match || line.includes(match));

/** Notes each request and makes some of them fail on demand. */
export class Traffic {
  readonly #clock: Clock;
  /** Connections with what runs on them. Live queries run for as long as the app does. */
  readonly #running = new Map<Duplex, { service: string; line: string }>();
  journal: Entry[] = [];
  faults: Fault[] = [];

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  begin(fault: Fault): void {
    this.faults.push(fault);
    if (fault.times || !isOutage(fault)) return;
    for (const [socket, { service, line }] of this.#running) if (hits(fault, service, line)) socket.destroy();
  }

  /** The fault that a new request meets, if any. `closing` tells when the request is over. */
  meet(service: string, line: string, socket: Duplex, closing: ServerResponse | Duplex): Fault | undefined {
    const request = { service, line };
    this.#running.set(socket, request);
    closing.once('close', () => this.#running.get(socket) === request && this.#running.delete(socket));
    const fault = this.faults.find(candidate => candidate.times !== 0 && hits(candidate, service, line));
    if (fault?.times) fault.times--;
    return fault;
  }

  note(service: string, request: IncomingMessage, path: string): Entry {
    const headers = Object.keys(request.headers).filter(
      name => !/^(host|connection|accept|accept-encoding|origin|referer|user-agent|sec-.*|content-length|cache-control|pragma)$/.test(name),
    );
    const entry: Entry = { at: this.#clock.iso(), service, method: request.method ?? '', path: withoutSecrets(path), headers };
    this.journal.push(entry);
    if (this.journal.length > 5000) this.journal.shift();
    return entry;
  }

  /** Returns true when the request has been dealt with. */
  async fail(service: string, request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean> {
    const fault = this.meet(service, `${request.method} ${path}`, request.socket, response);
    if (!fault) return false;
    if (fault.delay) await new Promise(resolve => setTimeout(resolve, fault.delay));
    if (fault.drop) {
      request.socket.destroy();
      return true;
    }
    if (!fault.status && fault.body === undefined) return false;
    if (typeof fault.body === 'string') response.writeHead(fault.status ?? 200, { 'Content-Type': 'text/html' }).end(fault.body);
    else sendJson(response, fault.body ?? {}, fault.status);
    return true;
  }
}

/** Codes and tokens travel in some addresses. */
function withoutSecrets(path: string): string {
  const [place, query] = path.split('?', 2) as [string, string | undefined];
  if (!query) return place;
  return `${place}?${new URLSearchParams(redact(Object.fromEntries(new URLSearchParams(query))) as Record<string, string>)}`;
}

export async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
}

export function sendJson(response: ServerResponse, body: unknown, status = 200): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
}

export function listen(port: number, handle: Handler): Promise<Server> {
  const server = createServer((request, response) => void answer(request, response, handle));
  return new Promise((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', () => resolve(server)));
}

async function answer(request: IncomingMessage, response: ServerResponse, handle: Handler): Promise<void> {
  // The backend's SDK sends credentials with some requests, so no header may be answered with a wildcard.
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*');
  response.setHeader('Access-Control-Allow-Credentials', 'true');
  response.setHeader('Access-Control-Allow-Headers', request.headers['access-control-request-headers'] ?? '');
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PATCH, PUT, DELETE');
  response.setHeader('Access-Control-Expose-Headers', 'X-HTTP-Session-Id, X-Goog-Upload-Status, X-Goog-Upload-URL, X-Goog-Upload-Size-Received');
  response.setHeader('Access-Control-Max-Age', '600');
  if (request.method === 'OPTIONS') return void response.end();
  try {
    await handle(request, response, new URL(request.url!, `http://${request.headers.host}`));
  } catch (error) {
    if (error === request.errored) return; // the app didn't wait for the answer
    console.error(request.method, request.url?.split('?')[0], error);
    if (!response.headersSent) sendJson(response, { error: { code: 500, status: 'INTERNAL', message: String(error) } }, 500);
  }
}
