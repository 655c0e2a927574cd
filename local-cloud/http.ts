// What every service shares: an HTTP server that browsers on other origins may call, with a journal and faults.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { redact } from '#core/redact';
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
  /** How many requests it hits; without it, all until the next reset. */
  times?: number;
}

/** Notes each request and makes some of them fail on demand. */
export class Traffic {
  readonly #clock: Clock;
  journal: Entry[] = [];
  faults: Fault[] = [];

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  note(service: string, request: IncomingMessage, path: string): Entry {
    const headers = Object.keys(request.headers).filter(name => !/^(host|connection|accept|accept-encoding|origin|referer|user-agent|sec-.*|content-length|cache-control|pragma)$/.test(name));
    const entry: Entry = { at: this.#clock.iso(), service, method: request.method ?? '', path: withoutSecrets(path), headers };
    this.journal.push(entry);
    if (this.journal.length > 5000) this.journal.shift();
    return entry;
  }

  /** Returns true when the request has been dealt with. */
  async fail(service: string, request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean> {
    const line = `${request.method} ${path}`;
    const fault = this.faults.find(({ service: name, match, times }) => times !== 0 && (!name || name === service) && (!match || line.includes(match)));
    if (!fault) return false;
    if (fault.times) fault.times--;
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
    console.error(request.method, request.url?.split('?')[0], error);
    if (!response.headersSent) sendJson(response, { error: { code: 500, status: 'INTERNAL', message: String(error) } }, 500);
  }
}
