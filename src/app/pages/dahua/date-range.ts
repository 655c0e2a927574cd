import { shownTime } from '#core/texts/shown-time';

/** Whole days, by the phone's clock. */
export interface DateRange {
  /** 00:00:00 of the first day. */
  startDate: Date;
  /** 23:59:59 of the last one. */
  endDate: Date;
}

const shifted = (date: Date, days: number, ...time: [hours: number, minutes: number, seconds: number]): Date => {
  const shifted = new Date(date);
  shifted.setDate(date.getDate() + days); // not by hours: some days have 23 or 25
  shifted.setHours(...time, 0);
  return shifted;
};

export const untilToday = (days: number): DateRange => ({ startDate: shifted(new Date(), 1 - days, 0, 0, 0), endDate: shifted(new Date(), 0, 23, 59, 59) });

export const moved = ({ startDate, endDate }: DateRange, days: number): DateRange => ({
  startDate: shifted(startDate, days, 0, 0, 0),
  endDate: shifted(endDate, days, 23, 59, 59),
});

/** As the cameras' platform writes times. */
export const platformTime = (date: Date): string => shownTime(date, 'yyyy-MM-dd HH:mm:ss');
export const platformTimes = ({ startDate, endDate }: DateRange): [begin: string, end: string] => [platformTime(startDate), platformTime(endDate)];

/** Whether the last day isn't over yet: then there is nothing to see after it. */
export const reachesToday = ({ endDate }: DateRange, now: number): boolean => now < endDate.getTime();
