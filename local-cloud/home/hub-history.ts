// What the log of "Flat" tells about the last two weeks: a household's usual days, and what went wrong in them.
import { byDevice, byHub, byUser } from '../hub/events.ts';
import { photoAddress } from '../hub/pictures.ts';
import type { Hub, LogEntry } from '../hub/state.ts';
import { ANNA, JONAS } from './home.ts';

/**
 * Without its time, so that the same table of events can be laid over each of the fourteen days.
 */
type Event = Omit<LogEntry, 'timestamp'>;

const MINUTE = 60_000;
const DAYS = 14;
/** So that the last page isn't full. */
const LENGTH = 92;

/**
 * Lays the usual day over two weeks, adds the special events, drops what hasn't happened by `now`,
 * and numbers the newest entries. The hub must already have its devices and its access request,
 * because both are read here without a check.
 */
export function historyOfFlat(hub: Hub, now: number): Record<string, LogEntry> {
  // In the time zone of the running process. `setDate` copes with the borders of months, and the
  // seconds vary by day: four days ago gives 68 % 60 = 8.
  const at = (daysAgo: number, time: string): number => {
    const [hours, minutes] = time.split(':').map(Number);
    const date = new Date(now);
    date.setDate(date.getDate() - daysAgo);
    return date.setHours(hours!, minutes, (daysAgo * 17) % 60, 0);
  };
  // Finds the device by its shown name, so a name in the tables below must match one in the hub
  // exactly.
  const device = (name: string, event: string, type: LogEntry['eventType']): Event =>
    byDevice(
      hub,
      Object.values(hub.devices).find(({ deviceName }) => deviceName === name)!,
      event,
      type,
    );
  const user = ({ uid, firstname, lastname }: typeof ANNA, event: string, type: LogEntry['eventType'] = 'SECURITY'): Event =>
    byUser({ id: uid, firstName: firstname, lastName: lastname }, event, type);
  // Two pictures, one second apart. `eventCode` stands after the spread on purpose: it replaces
  // the code that `byDevice` returns.
  const photo = (name: string, event: string, type: LogEntry['eventType'], timestamp: number, hasVisitor: boolean): LogEntry => {
    const camera = Object.values(hub.devices).find(({ deviceName }) => deviceName === name)!;
    const orderedResourceLinks = [0, 1].map(second => ({ status: 'READY' as const, url: photoAddress(camera, timestamp + second * 1000, hasVisitor) }));
    return {
      timestamp,
      ...byDevice(hub, camera, event, type),
      eventCode: `M_0D_${event}`,
      additionalData: { additionalDataType: 'PHOTOS_RESOURCE_DESCRIPTION', orderedResourceLinks },
    };
  };

  const usualDay: [time: string, event: Event][] = [
    ['06:42', user(ANNA, '28')],
    ['06:50', device('Coffee machine', '22', 'COMMON')],
    ['07:35', device('Coffee machine', '23', 'COMMON')],
    ['07:51', user(JONAS, '01')],
    ['16:18', user(ANNA, '00')],
    ['22:47', user(JONAS, '02')],
  ];
  const special: [daysAgo: number, time: string, event: Event][] = [
    [1, '12:25', device('Terrace camera', '20', 'ALARM')],
    [2, '13:05', device('Under the dishwasher', '20', 'ALARM')],
    [2, '13:22', device('Under the dishwasher', '21', 'ALARM')],
    [4, '18:40', device('Bedroom window', 'ABS_02', 'MALFUNCTION')],
    [6, '03:12', byHub(hub, '00', 'MALFUNCTION')],
    [6, '03:58', byHub(hub, '01', 'FUNCTION_RECOVERED')],
    [8, '11:30', device('Washing machine', 'ABS_04', 'MALFUNCTION')],
    [8, '11:41', device('Washing machine', 'ABS_05', 'FUNCTION_RECOVERED')],
    [9, '19:02', device('Terrace camera', 'ABS_00', 'MALFUNCTION')],
    [9, '19:04', device('Terrace camera', 'ABS_01', 'FUNCTION_RECOVERED')],
  ];
  // At most 14 × 6 + 10 + 3 = 97 entries, not yet in order of time.
  const past: LogEntry[] = [
    ...Array.from({ length: DAYS }, (_, daysAgo) => usualDay.map(([time, event]) => ({ timestamp: at(daysAgo, time), ...event }))).flat(),
    ...special.map(([daysAgo, time, event]) => ({ timestamp: at(daysAgo, time), ...event })),
    photo('Terrace camera', '34', 'ALARM', at(1, '12:26'), true),
    photo('Living room camera', '36', 'COMMON', now - 125 * MINUTE, false),
    { timestamp: now - 95 * MINUTE, ...byUser({ id: 'even', firstName: hub.accessRequest!.proName, lastName: '' }, '0D', 'COMMON') },
  ];
  // Today's usual events may still lie ahead, so they are cut here. Sorting must come before
  // `findLast`, and the ten minutes leave room for an entry six minutes ago, which can then be
  // appended without sorting again.
  const log = past.filter(({ timestamp }) => timestamp < now - 10 * MINUTE).sort((a, b) => a.timestamp - b.timestamp);
  // Whatever the hour is, someone is at home now.
  const last = log.findLast(({ eventType }) => eventType === 'SECURITY');
  // `last` was taken before either push, so at most one of these two lines adds an entry.
  if (last?.eventCode === 'M_22_01') log.push({ timestamp: now - 6 * MINUTE, ...user(ANNA, '00') });
  if (last?.eventCode === 'M_22_02') log.push({ timestamp: now - 6 * MINUTE, ...user(ANNA, '28') });
  // Cuts at the old end, then counts from 1, the oldest entry that is kept.
  return Object.fromEntries(log.slice(-LENGTH).map((entry, index) => [index + 1, entry]));
}
