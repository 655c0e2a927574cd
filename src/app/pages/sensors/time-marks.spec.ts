import type { TimeUnit } from './chart-intervals.ts';
import { timeMarks } from './time-marks.ts';

const MINUTE = 60_000;
/** Like the clouds' series: sixty equal steps up to the evening of a Wednesday. */
const seriesOf = (minutes: number, end = new Date(2026, 2, 18, 20, 15)) =>
  Array.from({ length: 61 }, (_, index) => new Date(end.getTime() - ((60 - index) * minutes * MINUTE) / 60));
const shown = (times: Date[], unit: TimeUnit, room: number) =>
  timeMarks(times, unit, room).map(({ time }) => time.toLocaleString('en-GB', { weekday: 'short', day: 'numeric', hour: 'numeric', minute: 'numeric' }));

it.each<[minutes: number, TimeUnit, room: number, first: string, count: number]>([
  [60, 'hour', 5, 'Wed 18, 19:15', 5],
  [240, 'hour', 5, 'Wed 18, 17:00', 4],
  [1440, 'day', 8, 'Tue 17, 21:00', 8],
  [1440, 'day', 5, 'Wed 18, 00:00', 4],
  [7 * 1440, 'week', 8, 'Thu 12, 00:00', 7],
  [30 * 1440, 'month', 6, 'Sat 21, 00:00', 6],
])('marks %i minutes by the %s, no more than %i times', (minutes, unit, room, first, count) => {
  const marks = shown(seriesOf(minutes), unit, room);
  expect([marks[0], marks.length]).toEqual([first, count]);
});

it('puts a mark between the points around it, and none onto another where nothing was measured', () => {
  const times = [new Date(2026, 2, 10, 18), new Date(2026, 2, 11, 6), new Date(2026, 2, 16, 6), new Date(2026, 2, 17, 6)];
  expect(timeMarks(times, 'week', 8).map(({ position }) => position)).toEqual([0.5, expect.closeTo(1.15, 2), 2.75]);
});
