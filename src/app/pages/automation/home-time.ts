import { DateTime } from 'luxon';
import { weekdayOf } from './next-run.ts';

/** Like "09:05". */
export const clock = (hours: number, minutes: number): string => [hours, minutes].map(part => String(part).padStart(2, '0')).join(':');

/** What a time of today on the phone's clock, like "07:30", is at home. */
export function atHome(time: string, timezone: string): { hours: number; minutes: number; clock: string; day: number } {
  const [hour, minute] = time.split(':').map(Number);
  const there = DateTime.now().set({ hour, minute, second: 0, millisecond: 0 }).setZone(timezone);
  return { hours: there.hour, minutes: there.minute, clock: clock(there.hour, there.minute), day: weekdayOf(there) };
}

/** The phone's clock shows another time than the one at home. */
export const isElsewhere = (timezone: string): boolean => DateTime.now().offset !== DateTime.now().setZone(timezone).offset;

/** "07:30" and one minute: "07:31" */
export function shifted(time: string, minutes: number): string {
  const [hour, minute] = time.split(':').map(Number);
  const total = hour! * 60 + minute! + minutes;
  return clock(Math.floor(total / 60), total % 60);
}
