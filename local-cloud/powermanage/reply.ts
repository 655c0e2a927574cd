import { refuse, type Reply } from '../service.ts';
import type { Failures } from './state.ts';

/** Ends a request with the server's word for what is wrong. */
export class Refusal extends Error {
  readonly reply: Reply;

  constructor(word: string, status = 420, extras: FieldError[] = []) {
    super(word);
    this.reply = refuse(status, { error: word, extras });
  }
}

/** `key` comes before `value`: that is how apps look for them. */
export interface FieldError {
  key: string;
  value: string;
}

export const badFields = (...fields: FieldError[]) => new Refusal('BadRequestParams', 400, fields);
export const badField = (key: string, value: string) => badFields({ key, value });

/** In UTC, without saying so. */
export const timeOf = (milliseconds: number) => new Date(milliseconds).toISOString().slice(0, 19).replace('T', ' ');

export const textOf = (body: unknown, field: string): string => {
  const value = (body as Record<string, unknown> | undefined)?.[field];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
};

const MOST_FAILURES = 5;
const BLOCKED_FOR = 5 * 60_000;

/** After five wrong tries in a row even the right one is refused for five minutes. */
export function tryIt(failures: Failures, now: number, isRight: boolean, words: { wrong: string; blocked: string }): void {
  if (now < failures.blockedUntil) throw new Refusal(words.blocked);
  failures.count = isRight ? 0 : failures.count + 1;
  if (failures.count >= MOST_FAILURES) Object.assign(failures, { count: 0, blockedUntil: now + BLOCKED_FOR });
  if (!isRight) throw new Refusal(words.wrong);
}
