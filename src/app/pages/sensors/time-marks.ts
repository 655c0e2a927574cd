import type { TimeUnit } from './chart-intervals.ts';

/** A text below a chart. */
export interface TimeMark {
  /** Place on the axis, on which the points are numbered from 0; mostly between two points. */
  position: number;
  time: Date;
}

/** Distances between marks: minutes, hours, and days. */
const STEPS: Record<TimeUnit, readonly number[]> = { hour: [5, 10, 15, 30, 60], day: [1, 2, 3, 4, 6, 12], week: [1, 2, 4], month: [1, 2, 5, 7, 10, 14, 30] };

/** Full hours, midnights and the like by the phone's clock: as many as there is room for. */
export function timeMarks(times: readonly Date[], unit: TimeUnit, room: number): TimeMark[] {
  if (times.length < 2) return times.map(time => ({ position: 0, time }));
  const all = STEPS[unit].map(step => [...every(step, unit, times[0]!, times.at(-1)!)]);
  const marks = (all.find(({ length }) => length <= room) ?? all.at(-1)!).map(time => ({ position: positionOf(time, times), time }));
  // Where nothing was measured for a while, the marks would overlap.
  const least = (0.75 * (times.length - 1)) / (room + 1);
  return marks.filter(({ position }, index) => !index || position - marks[index - 1]!.position >= least);
}

function* every(step: number, unit: TimeUnit, first: Date, last: Date): Generator<Date> {
  const [year, month, day, hour] = [first.getFullYear(), first.getMonth(), first.getDate(), first.getHours()];
  for (let count = 0; ; count += step) {
    const time =
      unit === 'hour' ? new Date(year, month, day, hour, count) : unit === 'day' ? new Date(year, month, day, count) : new Date(year, month, day + count);
    if (time > last) return;
    if (time >= first) yield time;
  }
}

/** The points stand at equal distances, whatever time lies between them. */
function positionOf(time: Date, times: readonly Date[]): number {
  const next = times.findIndex(other => other >= time);
  const [before, after] = [times[next - 1], times[next]!];
  return before ? next - 1 + (time.getTime() - before.getTime()) / (after.getTime() - before.getTime()) : next;
}
