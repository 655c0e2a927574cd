import { Injectable, inject } from '@angular/core';
import { Capacitor, CapacitorHttp } from '@capacitor/core';
import { Device } from './device.ts';
import { localClouds, outsideAddress } from './local-clouds.ts';

export interface HttpRequest {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  address: string;
  /** Exactly these are sent; a form gets its own Content-Type. */
  headers: Record<string, string>;
  body?: { json: unknown } | { form: Record<string, string | Blob> } | { urlEncoded: Record<string, string> };
  /** Milliseconds until it counts as unanswered; 30 s unless given. */
  timeout?: number;
}

/**
 * A request that failed. It never holds the address, a header or the request, because pages log failures whole.
 * `status` is 0 when no reply came, and absent when nothing was sent; `error` is the reply's body.
 */
export class HttpFailure extends Error {
  override readonly name = 'HttpFailure';
  readonly status?: number;
  readonly error?: unknown;

  constructor(message: string, status?: number, error?: unknown) {
    super(message);
    if (status !== undefined) this.status = status;
    if (error !== undefined) this.error = error;
  }
}

interface Reply {
  status: number;
  text: string;
}

/** Readings at once per host. Browsers open six connections to one host, so that commands always find a free one. */
const READINGS = 4;

@Injectable({ providedIn: 'root' })
export class Http {
  private readonly device = inject(Device);
  private readonly running = new Map<string, number>();
  private readonly waiting = new Map<string, (() => void)[]>();

  /** The parsed reply; an empty one is `undefined`. Every failure is an `HttpFailure`. */
  async send(request: HttpRequest): Promise<unknown> {
    await localClouds().catch(() => undefined);
    const host = /^\w+:\/\/([^/?#]+)/.exec(request.address)?.[1] ?? '';
    const isReading = request.method === 'GET';
    if (isReading) await this.turn(host);
    try {
      return await this.answer(request);
    } finally {
      if (isReading) this.done(host);
    }
  }

  private async answer(request: HttpRequest): Promise<unknown> {
    const { timeout = 30_000 } = request;
    const send = this.device.isNative ? sendNative : sendWeb;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<never>((_, reject) => (timer = setTimeout(() => reject(new HttpFailure('No reply in time', 0)), timeout)));
    let reply: Reply;
    try {
      reply = await Promise.race([send({ ...request, address: outsideAddress(request.address) }, timeout), tooLate]);
    } catch (error) {
      throw error instanceof HttpFailure ? error : new HttpFailure('No connection', 0);
    } finally {
      clearTimeout(timer);
    }
    const body = parse(reply.text);
    if (reply.status < 200 || reply.status > 299) throw new HttpFailure(`Refused with ${reply.status}`, reply.status, body.value);
    if (!body.isJson) throw new HttpFailure('The reply makes no sense', reply.status, body.value);
    return body.value;
  }

  private turn(host: string): Promise<void> | void {
    const running = this.running.get(host) ?? 0;
    if (running < READINGS) {
      this.running.set(host, running + 1);
      return;
    }
    return new Promise(resolve => this.waiting.set(host, [...(this.waiting.get(host) ?? []), resolve]));
  }

  private done(host: string): void {
    const next = this.waiting.get(host)?.shift();
    if (next) next();
    else this.running.set(host, (this.running.get(host) ?? 1) - 1);
  }
}

function parse(text: string): { isJson: boolean; value: unknown } {
  if (!text.trim()) return { isJson: true, value: undefined };
  try {
    return { isJson: true, value: JSON.parse(text) as unknown };
  } catch {
    return { isJson: false, value: text };
  }
}

/** Multipart gets its type, with the boundary, from whoever writes the parts. */
const withoutType = (headers: Record<string, string>) => Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type'));

async function sendWeb({ method, address, headers, body }: HttpRequest, timeout: number): Promise<Reply> {
  const options: RequestInit = { method, headers, signal: AbortSignal.timeout(timeout) };
  if (body && 'json' in body) options.body = JSON.stringify(body.json);
  else if (body && 'urlEncoded' in body) options.body = new URLSearchParams(body.urlEncoded);
  else if (body) {
    options.body = formData(body.form);
    options.headers = withoutType(headers);
  }
  const reply = await fetch(address, options);
  return { status: reply.status, text: await reply.text() };
}

async function sendNative({ method, address, headers, body }: HttpRequest, timeout: number): Promise<Reply> {
  const reply = await CapacitorHttp.request({
    url: address,
    method,
    headers,
    connectTimeout: timeout,
    readTimeout: timeout,
    responseType: 'text',
    ...(await nativeBody(headers, body)),
  });
  return { status: reply.status, text: typeof reply.data === 'string' ? reply.data : JSON.stringify(reply.data ?? '') };
}

interface NativeBody {
  data?: unknown;
  dataType?: 'file';
  headers?: Record<string, string>;
}

/** The plugin takes text, or any bytes as base64. */
async function nativeBody(headers: Record<string, string>, body: HttpRequest['body']): Promise<NativeBody> {
  if (!body) return {};
  if ('json' in body) return { data: JSON.stringify(body.json) };
  if ('urlEncoded' in body) return { data: new URLSearchParams(body.urlEncoded).toString() };
  const form = formData(body.form);
  const hasFiles = Object.values(body.form).some(value => typeof value !== 'string');
  if (hasFiles && !Capacitor.isNativePlatform()) return { data: form, headers: withoutType(headers) };
  const written = new Response(form); // the browser writes the parts
  const typed = { ...withoutType(headers), 'Content-Type': written.headers.get('Content-Type') ?? '' };
  return hasFiles ? { data: await base64(await written.arrayBuffer()), dataType: 'file', headers: typed } : { data: await written.text(), headers: typed };
}

function formData(fields: Record<string, string | Blob>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return form;
}

async function base64(content: ArrayBuffer): Promise<string> {
  const bytes = new Uint8Array(content);
  let text = '';
  for (let start = 0; start < bytes.length; start += 0x8000) text += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
  return btoa(text);
}
