import { DateTime } from 'luxon';
import { schedule } from './draft.ts';
import { NoSun, scheduled } from './next-run.ts';
import { sunTime } from './sun.ts';

const OSLO = { latitude: 59.91, longitude: 10.75, timezone: 'Europe/Oslo' };
const TROMSO = { latitude: 69.65, longitude: 18.96, timezone: 'Europe/Oslo' };
const at = (hours: number, minutes: number, days: number[], sun: 'sunrise' | 'sunset' | '' = '', place = OSLO) =>
  schedule({ hours, minutes, days, isSunrise: sun === 'sunrise', isSunset: sun === 'sunset', ...place });

it.each([
  ['2024-05-03T08:00', at(7, 30, [1, 5]), '2024-05-06T05:30:00.000Z'],
  ['2024-05-03T08:00', at(7, 30, [5]), '2024-05-10T05:30:00.000Z'],
  ['2024-05-03T08:00', at(7, 30, [0]), '2024-05-05T05:30:00.000Z'],
  ['2024-05-03T08:00', at(7, 30, [3, 6]), '2024-05-04T05:30:00.000Z'],
  ['2024-05-03T07:00', at(7, 30, [6, 5]), '2024-05-03T05:30:00.000Z'],
  ['2024-05-03T07:30:40', at(7, 30, [5]), '2024-05-10T05:30:00.000Z'], // this very minute has passed
  ['2024-10-26T08:00', at(7, 30, [0]), '2024-10-27T06:30:00.000Z'], // the clocks go back
  // Stored in June: today's sunset counts, not that one.
  ['2024-12-05T10:00', at(22, 43, [4], 'sunset'), '2024-12-05T14:15:00.000Z'],
  ['2024-12-05T18:00', at(22, 43, [4], 'sunset'), '2024-12-12T14:11:00.000Z'],
])('from %s on', (now, trigger, next) => {
  const date = DateTime.fromISO(now, { zone: 'Europe/Oslo' }).toJSDate();
  expect(scheduled(trigger, date).nextDate).toBe(next);
});

it('has no next run with a sun that does not rise', () => {
  expect(() => scheduled(at(9, 0, [3], 'sunrise', TROMSO), new Date('2024-12-20T12:00:00Z'))).toThrow(NoSun);
});

it('knows the sun of the day at home, on the other side of the earth, too', () => {
  const day = (date: string, zone: string) => DateTime.fromISO(`${date}T01:00`, { zone });
  expect(sunTime('sunrise', day('2024-05-03', 'Europe/Oslo'), 59.91, 10.75)).toEqual({ hours: 5, minutes: 8 });
  // In Auckland the clocks go back on 7 April at night.
  expect(sunTime('sunrise', day('2024-04-06', 'Pacific/Auckland'), -36.85, 174.76)).toMatchObject({ hours: 7 });
  expect(sunTime('sunrise', day('2024-04-07', 'Pacific/Auckland'), -36.85, 174.76)).toMatchObject({ hours: 6 });
});
