import { HttpFailure, type HttpRequest } from '#platform/network/http-request';
import { SETTINGS } from '#platform/settings';
import { encodePart } from '#core/texts/encode';
import { fillAddress, isEmpty } from './address.ts';
import { convertFromMode } from './notification-mode.ts';
import { HEADERS, REQUESTS, type RequestName } from './requests.ts';
import { Values, type Json, type RequestParams } from './values.ts';

export interface Transport {
  /** Phones send some requests in another form than browsers. */
  readonly isPhone: boolean;
  /** For what it sends otherwise than the table says. */
  adapt?(name: RequestName, params: RequestParams): { row: Row; params: RequestParams };
  send(request: HttpRequest, plain?: PlainReply): Promise<unknown>;
}

/** A reply whose value isn't JSON: always, or only when it is empty. */
export interface PlainReply {
  is: 'text' | 'cookie';
  whenEmpty?: boolean;
}

type Fields = Readonly<Record<string, string>>;
export interface Row {
  vendor: 'Crow' | 'Ajax' | 'Nexa' | 'Zware' | 'PowerManage';
  method: HttpRequest['method'];
  template: string | Readonly<Record<string, string | null>> | null;
  headers: keyof typeof HEADERS;
  body: Json;
  webBody?: Json;
  query?: Fields;
  pages?: Fields;
  flags?: true;
  timeout?: number;
  reply?: PlainReply | undefined;
}

const BASES = {
  crowBase: SETTINGS.crowUrl,
  ajaxBase: SETTINGS.ajaxUrl.replace(/\/api$/, ''),
  nexaBase: SETTINGS.nexaUrl,
  nexaWebBase: SETTINGS.nexaWebUrl,
  functionsDomain: SETTINGS.functionsDomain,
  zwaveIntegration: SETTINGS.zwaveIntegration,
};
/** Of PowerManage's interface. */
const VERSIONS: readonly unknown[] = ['9.0', '8.0', '4.0', '3.0'];

export async function sendRequest(name: RequestName, given: RequestParams, transport: Transport): Promise<unknown> {
  const { row, params } = transport.adapt?.(name, given) ?? { row: REQUESTS[name] as Row, params: given };
  const values = new Values(params);
  const reply = await transport.send(requestOf(row, params, values, transport.isPhone), row.reply);
  return row.flags && values.body['Simple'] === true ? convertFromMode(reply) : reply;
}

function requestOf(row: Row, params: RequestParams, values: Values, isPhone: boolean): HttpRequest {
  const query = row.pages && params['page'] && params['pageSize'] ? row.pages : row.query;
  const body = bodyOf((!isPhone && row.webBody) || row.body, values);
  return {
    method: row.method,
    address: fillAddress(templateOf(row, params), place => values.at(place), BASES) + queryOf(query ?? {}, values, isPhone),
    headers: headersOf(row, values, isPhone),
    ...(body && { body }),
    ...(row.timeout && { timeout: row.timeout }),
  };
}

function templateOf({ vendor, template }: Row, { apiVersion, pro }: RequestParams): string {
  const isPowerManage = vendor === 'PowerManage';
  const found = typeof template === 'string' ? template : template?.[isPowerManage ? String(apiVersion) : pro === true ? 'pro' : 'user'];
  if (!found || (isPowerManage && !VERSIONS.includes(apiVersion))) throw new HttpFailure('Not sent: this server has no such request');
  return found;
}

function queryOf(fields: Fields, values: Values, isPhone: boolean): string {
  const parts = Object.entries(fields).flatMap(([name, text]) => {
    const value = values.fill(text);
    if (name === 'ordering' && (isPhone || !String(value ?? '').trim())) return []; // phones leave the order to the cloud
    if (value === undefined || value === null) throw new HttpFailure('Not sent: the address lacks a value');
    return `${name}=${encodePart(String(value))}`;
  });
  return parts.length ? `?${parts.join('&')}` : '';
}

function headersOf({ vendor, headers: family }: Row, values: Values, isPhone: boolean): Record<string, string> {
  // Browsers tell Crow a type only when they send something.
  const headers: Record<string, string> = family === 'none' || (vendor === 'Crow' && !isPhone) ? {} : { 'Content-Type': 'application/json' };
  for (const [name, text] of Object.entries(HEADERS[family])) {
    const value = values.fill(text);
    // Phones leave out an empty token, browsers send it empty.
    if (!isEmpty(value) || !(isPhone || text.endsWith('?}'))) headers[name] = String(value ?? '');
  }
  return headers;
}

function bodyOf(body: Json, values: Values): HttpRequest['body'] {
  if (body === 'none') return undefined;
  const { multipart, urlEncoded } = body as { multipart?: Fields; urlEncoded?: Fields };
  if (multipart) return { form: formOf(multipart, values) };
  if (urlEncoded) return { urlEncoded: formOf(urlEncoded, values) as Record<string, string> };
  const json = typeof body === 'string' ? values.at(body) : values.json(body);
  if (json === undefined || json === null) throw new HttpFailure('Not sent: the body is missing');
  return { json };
}

function formOf(fields: Fields, values: Values): Record<string, string | Blob> {
  const filled = Object.entries(values.json(fields) as object).flatMap(([name, value]: [string, unknown]) =>
    value === undefined || value === null ? [] : [[name, value instanceof Blob ? value : String(value)] as const],
  );
  return Object.fromEntries(filled);
}
