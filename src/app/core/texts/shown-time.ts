/**
 * PowerManage writes "2026-03-14 06:42:10" and means UTC. The other clouds' times say what they are: `new Date(time)` reads them. Only
 * cameras' alarms have Unix seconds, and the camera's own time as a text.
 */
export const tycoTime = (text: string): Date => new Date(`${text.replace(' ', 'T')}Z`);

/** 07:42:10 · 14.03.2026, by the phone's clock, or in another `format`. */
export function shownTime(time: Date, format = 'HH:mm:ss · dd.MM.yyyy'): string {
  if (Number.isNaN(time.getTime())) return '';
  const parts: Record<string, number | string> = {
    MMM: time.toLocaleDateString(document.documentElement.lang || 'en', { month: 'short' }),
    yyyy: time.getFullYear(),
    MM: time.getMonth() + 1,
    dd: time.getDate(),
    HH: time.getHours(),
    mm: time.getMinutes(),
    ss: time.getSeconds(),
  };
  return format.replace(/yyyy|MMM|MM|dd|HH|mm|ss/g, part => String(parts[part]).padStart(2, '0'));
}

/** 07:42 today, else 07:42 · 14.03.2026. */
export const shownBriefly = (time: Date): string => shownTime(time, time.toDateString() === new Date().toDateString() ? 'HH:mm' : 'HH:mm · dd.MM.yyyy');
