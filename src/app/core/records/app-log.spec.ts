import { TestBed } from '@angular/core/testing';
import { Analytics } from '#platform/network/analytics';
import { Documents } from '#platform/network/documents';
import { Store } from '#platform/store';
import { frame, settle } from '#testing/page';
import { AppLog } from './app-log.ts';
import type { LogItem } from './log-item.ts';

/** The backend's log. `outage` is the code of the failure that a write meets; `refuses` says which item alone is refused. */
class Backend {
  readonly items = new Map<string, LogItem>();
  outage?: string;
  refuses?: string;

  async set(collection: string, id: string, item: LogItem): Promise<void> {
    const code = this.outage ?? (item.title === this.refuses && 'permission-denied');
    if (code) throw Object.assign(new Error(code), { code });
    this.items.set(`${collection}/${id}`, structuredClone(item));
  }

  titles = () => [...this.items.values()].map(({ title }) => title);
}

let backend: Backend;
let log: AppLog;
const analytics = { send: vi.fn(async () => undefined), setUser: vi.fn(async () => undefined) };
const queued = async () => ((await TestBed.inject(Store).get('log')) ?? []).map(({ title }) => title);

beforeEach(() => {
  backend = new Backend();
  TestBed.configureTestingModule({ providers: [...frame(), AppLog, { provide: Documents, useValue: backend }, { provide: Analytics, useValue: analytics }] });
  log = TestBed.inject(AppLog);
  analytics.send.mockClear();
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
});

it('writes who did what, without secrets, and keeps addresses from analytics', async () => {
  log.set({ email: 'anna@example.com', serial: 'A1', provider: '' });
  await log.setUserId('anna');
  await log.add('Invited: eva@example.com', { pin: '4711', slot: 2 });
  const [[path, item]] = [...backend.items] as [[string, LogItem]];
  expect(path).toBe(`SystemLog/${item.id}`);
  expect(item).toMatchObject({
    title: 'Invited: eva@example.com',
    subtitle: '{"pin":"***","slot":2}',
    type: 'info',
    uid: 'anna',
    email: 'anna@example.com',
    serial: 'A1',
    provider: 'NO_DATA',
  });
  expect(analytics.send).toHaveBeenCalledExactlyOnceWith('invited:_address', expect.objectContaining({ uid: 'anna' }));
});

it('keeps items without a connection, and sends each once, as it was, at the next sign-in', async () => {
  backend.outage = 'unavailable';
  await log.setUserId('anna');
  await Promise.all([log.add('ONE'), log.add('TWO'), log.add('Page opened')]);
  expect(await queued()).toEqual(['ONE', 'TWO']);
  const before = await TestBed.inject(Store).get('log');

  await log.setUserId('jonas');
  expect(await queued()).toEqual(['ONE', 'TWO']);

  backend.outage = undefined!;
  await Promise.all([log.setUserId('jonas'), log.setUserId('jonas'), log.add('THREE')]);
  expect(await queued()).toEqual([]);
  expect([...backend.items.values()].filter(({ title }) => title !== 'THREE')).toEqual(before);
  expect(before!.map(({ uid }) => uid)).toEqual(['anna', 'anna']);
  expect(backend.titles().sort()).toEqual(['ONE', 'THREE', 'TWO']);
});

it("isn't held up by one item that is refused", async () => {
  backend.outage = 'unavailable';
  await log.add('BAD');
  await log.add('GOOD');
  backend.outage = undefined!;
  backend.refuses = 'BAD';
  await log.setUserId('anna');
  await settle();
  expect([backend.titles(), await queued()]).toEqual([['GOOD'], ['BAD']]);
});
