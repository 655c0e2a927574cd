import { DateTime } from 'luxon';
import type { Schedule } from './rule.ts';
import { sunTime } from './sun.ts';

/** The sun doesn't rise, or doesn't set, on the day of the next run. */
export class NoSun extends Error {}

type SunMode = 'sunrise' | 'sunset';
export const sunModeOf = ({ isSunrise, isSunset }: Pick<Schedule, 'isSunrise' | 'isSunset'>): SunMode | undefined =>
  isSunrise ? 'sunrise' : isSunset ? 'sunset' : undefined;

/** 0 is Sunday. */
export const weekdayOf = (time: DateTime): number => time.weekday % 7;

/** From 1 to 7: today's weekday is a week away. */
function getDaysLeftUntilNext(today: number, days: readonly number[]): number {
  return Math.min(...days.map(day => ((day - today + 6) % 7) + 1));
}

const at = (day: DateTime, { hours, minutes }: Pick<Schedule, 'hours' | 'minutes'>) =>
  day.set({ hour: hours, minute: minutes, second: 0, millisecond: 0 }).toUTC().toISO()!;

/** The next run after today. */
function calculateNextDate(mode: SunMode | undefined, trigger: Schedule, now: Date): string {
  const today = DateTime.fromJSDate(now, { zone: trigger.timezone });
  const day = today.plus({ days: getDaysLeftUntilNext(weekdayOf(today), trigger.days) });
  const time = mode ? sunTime(mode, day, trigger.latitude, trigger.longitude) : trigger;
  if (!time) throw new NoSun(`No ${mode} on ${day.toISODate()}`);
  return at(day, time);
}

/**
 * The trigger with its next run. A time in this very minute counts as passed. What runs with the sun first gets today's time: the
 * stored one may be of another season, and hours off.
 */
export function scheduled(trigger: Schedule, now: Date): Schedule & { nextDate: string } {
  const mode = sunModeOf(trigger);
  const today = DateTime.fromJSDate(now, { zone: trigger.timezone });
  const time = mode ? sunTime(mode, today, trigger.latitude, trigger.longitude) : trigger;
  const isDueToday = !!time && trigger.days.includes(weekdayOf(today)) && time.hours * 60 + time.minutes > today.hour * 60 + today.minute;
  return {
    ...trigger,
    ...(time && { hours: time.hours, minutes: time.minutes }),
    nextDate: isDueToday ? at(today, time) : calculateNextDate(mode, trigger, now),
  };
}
