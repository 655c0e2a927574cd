import { TestBed } from '@angular/core/testing';
import { BackgroundDocuments } from '#platform/network/background-documents';
import { Connection } from '#platform/network/connection';
import { Positions, type Fix } from '#platform/phone/positions';
import { frame } from '#testing/page';
import { GeolocationService } from './geolocation.service.ts';

/** Milliseconds; the true time of everybody. */
const NOW = Date.parse('2027-01-01T12:00:00Z');
const PLACE = { latitude: 59.91, longitude: 10.75 };

/** A phone whose clock is `ahead` of the true time. */
function phone(ahead: number) {
  vi.useFakeTimers({ now: NOW + ahead });
  const set = vi.fn(async (..._: unknown[]): Promise<void> => undefined);
  let found: (fix: Fix) => void = () => undefined;
  const positions = { follow: (_: unknown, tell: typeof found) => ((found = tell), () => undefined), current: async () => ({ ...PLACE, time: Date.now() }) };
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: BackgroundDocuments, useValue: { set } },
      { provide: Connection, useValue: { now: () => Date.now() - ahead, follow: () => () => undefined } },
      { provide: Positions, useValue: positions },
    ],
  });
  const service = TestBed.inject(GeolocationService);
  service.start();
  return { service, set, move: (time: number, latitude = PLACE.latitude) => found({ ...PLACE, latitude, time }) };
}

it.each([
  ['the clock is right', 0, 0],
  ['the clock is ahead, and stamps', 300_000, 300_000],
  ['the clock is ahead, and satellites stamp', 300_000, 0],
  ['the clock is behind, and stamps', -300_000, -300_000],
  ['the clock is behind, and satellites stamp', -300_000, 0],
])('a position bears the true time when %s', (_, ahead, stampedAhead) => {
  const { service, move } = phone(ahead);
  move(NOW - 2000 + stampedAhead);
  expect(service.locationHistory()[0]!.timeStamp).toBe('2027-01-01T11:59:58.000Z');
});

it('sends the newest position when the connection is back, and none that was overtaken', async () => {
  const { service, set, move } = phone(0);
  set.mockRejectedValueOnce(new Error('No connection'));
  service.startLocationUpload('call');
  for (const latitude of [1, 2, 3]) move(Date.now(), latitude);
  await vi.advanceTimersByTimeAsync(0);
  expect(service.isUnsent()).toBe(true);
  vi.setSystemTime(NOW - 3600_000); // somebody sets the clock right
  await vi.advanceTimersByTimeAsync(10_000);
  expect(set.mock.calls.map(([, , record]) => (record as Fix).latitude)).toEqual([1, 3]);
  expect(service.isUnsent()).toBe(false);
  service.stop();
  move(Date.now(), 4);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(set).toHaveBeenCalledTimes(2);
});
