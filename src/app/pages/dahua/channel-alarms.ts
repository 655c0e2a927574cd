import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import type { DahuaAlarm } from '#panel/dahua/camera-records';
import { platformTime, type DateRange } from './date-range.ts';

/** What the backend noted of a camera: a document of `DahuaEvents`. */
export interface DahuaEventRecord {
  id: string;
  /** The camera's `deviceId`. */
  did: string;
  cname: string;
  /** Unix seconds. */
  time: number;
  type: number | string;
}

interface AlarmLook {
  text: TextKey;
  icon: IconName;
  /** A class that colours the sign. */
  state?: 'is-armed' | 'is-disarmed';
}

/** How alarms look, by the platform's codes. */
const LOOKS: Readonly<Record<string, AlarmLook>> = {
  1: { text: 'DAHUA_EVENT_VIDEO_MOTION', icon: 'walk' },
  11: { text: 'DAHUA_EVENT_ONLINE', icon: 'ellipse', state: 'is-disarmed' },
  12: { text: 'DAHUA_EVENT_OFFLINE', icon: 'ellipse', state: 'is-armed' },
  50: { text: 'DAHUA_EVENT_STORAGE_EMPTY', icon: 'folder', state: 'is-armed' },
  51: { text: 'DAHUA_EVENT_STORAGE_ABNORMAL', icon: 'folder' },
  53: { text: 'DAHUA_EVENT_STORAGE_RECOVEROK', icon: 'folder', state: 'is-disarmed' },
  120: { text: 'DAHUA_EVENT_HUMAN', icon: 'person' },
  152: { text: 'DAHUA_EVENT_OPEN', icon: 'warning' },
  168: { text: 'DAHUA_EVENT_SLEEP', icon: 'warning' },
  1029: { text: 'DAHUA_EVENT_LOW_BATTERY', icon: 'warning' },
  10911: { text: 'DAHUA_EVENT_CLOSE', icon: 'warning' },
};

/** Undefined for a code that the app doesn't know. */
export const lookOf = (type: string): AlarmLook | undefined => LOOKS[type];

export type ChannelAlarm = Pick<DahuaAlarm, 'alarmId' | 'name' | 'localDate' | 'time' | 'type'>;

/** What is known of a channel's day so far. */
export interface DayOfChannel {
  /** The platform's alarms. It gives the newest first, and not all at once. */
  alarms: readonly DahuaAlarm[];
  hasOlder: boolean;
  /** The backend's events, also those of the camera's other channels. */
  events: readonly DahuaEventRecord[];
  /** Both sources have answered. */
  isComplete: boolean;
}

const keyOf = ({ alarmId, localDate, type }: DahuaAlarm): string => [alarmId, localDate, type].join(' ');
/** The time of the oldest alarm that has come. */
export const oldestOf = (alarms: readonly DahuaAlarm[]): string | undefined => alarms.flatMap(({ localDate }) => localDate || []).sort()[0];

/** Adds older alarms. The platform's answer begins with some that are known already. */
export function withOlder(day: DayOfChannel, older: readonly DahuaAlarm[]): DayOfChannel {
  const known = new Set(day.alarms.map(keyOf));
  const added = older.filter(alarm => !known.has(keyOf(alarm)));
  return { ...day, alarms: [...day.alarms, ...added], hasOlder: !!added.length };
}

/**
 * What both sources know, the newest first. An alarm and an event of the same second are the same: then the platform's words count.
 * Events that are older than the alarms read so far wait until the older alarms are there.
 */
export function alarmsOf({ startDate, endDate }: DateRange, { alarms, events, hasOlder }: DayOfChannel): ChannelAlarm[] {
  const [first, last] = [startDate, endDate].map(date => Math.floor(date.getTime() / 1000)) as [number, number];
  const since = (hasOlder && oldestOf(alarms)) || '';
  const more = events
    .filter(({ time }) => time >= first && time <= last && !alarms.some(alarm => alarm.time === time))
    .map(({ id, cname, time, type }) => ({ alarmId: id, name: cname, localDate: platformTime(new Date(time * 1000)), time, type: String(type) }))
    .filter(({ localDate }) => localDate >= since);
  return [...alarms, ...more].sort((one, other) => Number(one.localDate < other.localDate) - Number(one.localDate > other.localDate));
}
