/** PowerManage writes "2026-03-14 06:42:10" and means UTC. The other clouds' times say what they are: `new Date(time)` reads them. */
export const powerManageTime = (text: string): Date => new Date(`${text.replace(' ', 'T')}Z`);

/** 07:42:10 · 14.03.2026, by the phone's clock. */
export function shownTime(time: Date): string {
  if (Number.isNaN(time.getTime())) return '';
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':');
  return `${clock} · ${twoDigits(time.getDate())}.${twoDigits(time.getMonth() + 1)}.${time.getFullYear()}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');
