/*
 * Helpers for records kept as objects under numeric ids: they add and find single records, turn
 * them into a sorted list and cut one page from it.
 */
import { originOf, type Call, type Reply } from '../service.ts';
import { Refusal } from './access.ts';

/** Records with their ids, in the order of the ids. */
export const listOf = <R extends object>(records: Record<string, R>): (R & { id: number })[] =>
  Object.entries(records).map(([id, record]) => ({ id: Number(id), ...record }));

/**
 * Sorts the given array in place, so pass it a fresh one such as `listOf` builds. Equal times fall
 * back to the higher id first.
 */
export const newestFirst = <R extends { id: number; created: string }>(records: R[]): R[] =>
  records.sort((a, b) => Date.parse(b.created) - Date.parse(a.created) || b.id - a.id);

export function add<R>(records: Record<string, R>, record: R): number {
  // With ids 1, 2 and 5 the next is 6; with no records it is 1.
  const id = Math.max(0, ...Object.keys(records).map(Number)) + 1;
  records[id] = record;
  return id;
}

export function find<R>(records: Record<string, R>, id: string | undefined): R {
  const record = records[id ?? ''];
  if (!record) throw new Refusal(404, 'Not found.');
  return record;
}

/** One page of a list, as `page` and `page_size` ask for it. */
export function paged(call: Call, items: unknown[], usualSize = 10): Reply {
  const page = Number(call.query.get('page') ?? 1);
  const size = Math.min(Number(call.query.get('page_size')) || usualSize, 100);
  // An empty list still has page 1. With 23 items of 10, page 3 is the last and slices 20 to 30,
  // which yields 3.
  const last = Math.max(1, Math.ceil(items.length / size));
  if (!(Number.isInteger(page) && page >= 1 && page <= last)) throw new Refusal(404, 'Invalid page.');
  const link = (to: number) => (to < 1 || to > last ? null : `${originOf(call)}${call.path}?page=${to}&page_size=${size}`);
  return { body: { count: items.length, next: link(page + 1), previous: link(page - 1), results: items.slice((page - 1) * size, page * size) } };
}
