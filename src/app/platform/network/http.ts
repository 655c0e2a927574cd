import { Injectable, inject } from '@angular/core';
import { Capacitor, CapacitorHttp } from '@capacitor/core';
import { localClouds, outsideAddress } from '#platform/local-clouds';
import { Device } from '#platform/phone/device';
import { HttpFailure, TIME_LIMIT, fetchOptions, valueOfReply, type HttpRequest } from './http-request.ts';

export { HttpFailure, type HttpRequest } from './http-request.ts';

/** Readings at once per host. Browsers open six connections to one host, so that commands always find a free one. */
const READINGS = 4;

interface Reply {
  status: number;
  text: string;
}

@Injectable({ providedIn: 'root' })
export class Http {
  private readonly device = inject(Device);
  private readonly lanes = new Map<string, Lane>();

  /** The parsed reply; an empty one is `undefined`. Every failure is an `HttpFailure`, and comes within the time limit. */
  async send(request: HttpRequest): Promise<unknown> {
    const { timeout = TIME_LIMIT } = request;
    const late = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<never>((_, reject) => {
      timer = setTimeout(() => {
        reject(new HttpFailure('No reply in time', 0));
        late.abort();
      }, timeout);
    });
    try {
      const { status, text } = await Promise.race([this.reply(request, timeout, late.signal), tooLate]);
      return valueOfReply(status, text);
    } catch (error) {
      throw error instanceof HttpFailure ? error : new HttpFailure('No connection', 0);
    } finally {
      clearTimeout(timer);
    }
  }

  private async reply(request: HttpRequest, timeout: number, late: AbortSignal): Promise<Reply> {
    await localClouds().catch(() => undefined);
    const address = outsideAddress(request.address);
    const send = () => (this.device.isNative ? sendNative({ ...request, address }, timeout) : sendWeb({ ...request, address }, late));
    if (request.method !== 'GET') return send();
    const { host } = new URL(address);
    const lane = this.lanes.get(host) ?? new Lane();
    this.lanes.set(host, lane);
    return lane.run(send, late);
  }
}

/** Readings from one host: a few at once, the others wait. */
class Lane {
  private running = 0;
  private readonly waiting: (() => void)[] = [];

  async run<T>(work: () => Promise<T>, late: AbortSignal): Promise<T> {
    if (this.running < READINGS) this.running++;
    else await new Promise<void>(resolve => this.waiting.push(resolve));
    try {
      late.throwIfAborted();
      // The phone's client can't be called off. Its place is free all the same, or a silent cloud would block the next readings.
      return await Promise.race([work(), new Promise<never>((_, reject) => late.addEventListener('abort', () => reject(late.reason as Error)))]);
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.running--;
    }
  }
}

async function sendWeb(request: HttpRequest, signal: AbortSignal): Promise<Reply> {
  const reply = await fetch(request.address, { ...fetchOptions(request), signal });
  return { status: reply.status, text: await reply.text() };
}

async function sendNative(request: HttpRequest, timeout: number): Promise<Reply> {
  const { status, headers, data } = await CapacitorHttp.request({
    url: request.address,
    method: request.method,
    headers: request.headers,
    connectTimeout: timeout,
    readTimeout: timeout,
    responseType: 'text',
    webFetchExtra: { cache: 'no-store' },
    ...(await nativeBody(request)),
  });
  return { status, text: textOfPlugin(status, headers ?? {}, data) };
}

/**
 * The plugin parses what is called JSON. Of an empty reply an iPhone makes a sentence in its own language, and a bare text loses its
 * quotes. No view wants a bare text, so both count as empty. A refusal keeps its text, which is searched for the clouds' words.
 */
export function textOfPlugin(status: number, headers: Record<string, string>, data: unknown): string {
  const header = (wanted: string) => Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1];
  const isAccepted = status >= 200 && status <= 299;
  if (status === 204 || header('content-length') === '0' || data === undefined || data === null) return '';
  if (typeof data !== 'string') return JSON.stringify(data);
  return isAccepted && header('content-type')?.includes('json') ? '' : data;
}

interface NativeBody {
  data?: unknown;
  dataType?: 'file';
  headers?: Record<string, string>;
}

/** The plugin takes text, or any bytes as base64. The browser writes the parts of a form. */
async function nativeBody(request: HttpRequest): Promise<NativeBody> {
  const { body, headers: given } = fetchOptions(request);
  if (!body) return {};
  if (typeof body === 'string') return { data: body, headers: given as Record<string, string> };
  const hasFiles = body instanceof FormData && [...body.values()].some(value => typeof value !== 'string');
  if (hasFiles && !Capacitor.isNativePlatform()) return { data: body, headers: given as Record<string, string> };
  const written = new Response(body);
  const headers = { ...(given as Record<string, string>), 'Content-Type': written.headers.get('Content-Type') ?? '' };
  return hasFiles ? { data: await base64(await written.arrayBuffer()), dataType: 'file', headers } : { data: await written.text(), headers };
}

async function base64(content: ArrayBuffer): Promise<string> {
  const bytes = new Uint8Array(content);
  let text = '';
  for (let start = 0; start < bytes.length; start += 0x8000) text += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
  return btoa(text);
}
