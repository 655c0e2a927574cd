import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import type { Answer } from '#platform/network/documents';
import { SessionService } from '#core/accounts/session.service';
import { live } from './live.ts';
import type { Load } from './load.ts';

const start = new Date('2026-03-14T07:00:00Z');
/** One for each time that the backend was asked. */
let queries: Subject<Answer<string>>[];
let messages: Load<string[]>;
const current = (...records: string[]) => queries.at(-1)!.next({ records, isCurrent: true });
const cached = (...records: string[]) => queries.at(-1)!.next({ records, isCurrent: false });
const pass = (seconds: number) => vi.advanceTimersByTime(1000 * seconds);
const shown = (...value: string[]) => ({ status: 'ready', value, outdated: false });
const old = (...value: string[]) => ({ status: 'ready', value, outdated: true });

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  queries = [];
  const ask = () => {
    queries.push(new Subject());
    return queries.at(-1)!;
  };
  messages = TestBed.runInInjectionContext(() => live(ask, { onError: () => undefined }));
  void messages.run();
});

it('waits for the backend before it shows records that may be only a part, and then says so', () => {
  cached('one');
  pass(9);
  expect(messages.state()).toEqual({ status: 'loading' });
  cached('one', 'two');
  pass(1);
  expect([messages.state(), messages.isReading()]).toEqual([old('one', 'two'), false]);
  current('one', 'two', 'three');
  expect(messages.state()).toMatchObject(shown('one', 'two', 'three'));
});

it.each<[string, () => unknown, object]>([
  ['there is no connection', () => cached(), {}],
  ['it says nothing', () => pass(10), {}],
  ['it can’t be reached', () => queries[0]!.error(new Error('unavailable')), {}],
  ['it refuses, which isn’t the connection', () => queries[0]!.error(new Error('permission-denied')), { reason: 'SOMETHING_WRONG' }],
])('an empty list is a failure when %s; a retry asks anew', async (_, fail, reason) => {
  fail();
  expect([messages.state(), messages.isReading()]).toEqual([{ status: 'failed', ...reason }, false]);
  const retry = messages.run();
  expect([messages.state(), queries.map(({ observed }) => observed)]).toEqual([{ status: 'loading' }, [false, true]]);
  current();
  await retry;
  expect(messages.state()).toMatchObject(shown());
});

it('keeps the whole list when the connection is lost, and marks it when it stays away', () => {
  current('one', 'two');
  pass(60);
  cached('one');
  pass(5);
  current('one', 'two'); // a tunnel
  cached('one', 'two');
  pass(9);
  expect(messages.state()).toMatchObject(shown('one', 'two'));
  pass(1);
  expect(messages.state()).toEqual({ ...old('one', 'two'), time: new Date(start.getTime() + 65_000) });
  current('two');
  expect(messages.state()).toMatchObject(shown('two'));
  cached();
  expect(messages.state()).toMatchObject(old('two'));
});

it('ends with the sign-in: nothing is followed, kept or asked for the next user', async () => {
  current('one');
  TestBed.inject(SessionService).end();
  await messages.run();
  expect([queries.map(({ observed }) => observed), messages.state()]).toEqual([[false], { status: 'loading' }]);
});
