import { HttpFailure } from '#platform/network/http-request';
import { encodePart } from '#core/texts/encode';

declare const isTail: unique symbol;
/** The rest of an address behind a fixed beginning. Only `tail` makes one. */
export type Tail = string & { [isTail]: true };

/** Such as tail`devices/${id}` or tail`logs?page=${page}`: whatever a value holds, it stays one part of the address. */
export function tail(texts: TemplateStringsArray, ...values: unknown[]): Tail {
  let address = texts[0]!;
  values.forEach((value, index) => (address += partOf(value, address.includes('?')) + texts[index + 1]!));
  return address as Tail;
}

/** One of a list: below(tail`devices`, id). */
export const below = (list: Tail, id: string): Tail => `${list}${tail`/${id}`}` as Tail;

export const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === '';

/** Stops the request where a missing value would lead to another thing than the one meant: `rooms/` or `rooms/..` is the hub. */
function partOf(value: unknown, isQuery: boolean): string {
  const isText = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  if (!isText || (!isQuery && /^\.{0,2}$/.test(String(value)))) throw new HttpFailure('Not sent: the address lacks a value');
  return encodePart(String(value));
}

/** `plain` are the places that go in unchanged. */
export function fillAddress(template: string, valueOf: (place: string) => unknown, plain: Record<string, string>): string {
  return template.replace(/\[(.*?)\]|\{(.*?)\}/g, (_, part: string | undefined, place: string, offset: number) => {
    if (part !== undefined) return isEmpty(valueOf(/\{\+?(.*?)\}/.exec(part)![1]!)) ? '' : fillAddress(part, valueOf, plain);
    if (place === 'url') return hostOf(valueOf(place));
    if (place in plain) return plain[place]!;
    if (!place.startsWith('+')) return partOf(valueOf(place), template.lastIndexOf('?', offset) >= 0);
    const rest = valueOf(place.slice(1));
    if (isEmpty(rest)) throw new HttpFailure('Not sent: the address lacks a value');
    return String(rest);
  });
}

/** People and records name the server, so it may be nothing but a host, where `x.example.com/?` would be more. */
function hostOf(url: unknown): string {
  if (typeof url === 'string' && /^[a-z0-9]([a-z0-9.-]*[a-z0-9])?(:\d{1,5})?$/i.test(url)) return url;
  throw new HttpFailure('Not sent: this is no name of a server');
}
