// Entries of a hub's log. The first two digits of a code name the kind of source, the last two what happened.
import type { Account, Device, Hub, LogEntry } from './state.ts';

type Entry = Omit<LogEntry, 'timestamp'>;
type EventType = LogEntry['eventType'];

const SOURCE_CODES: Record<string, string> = {
  DoorProtect: '01',
  MotionProtect: '02',
  MotionProtectPlus: '02',
  FireProtect: '03',
  GlassProtect: '04',
  LeaksProtect: '05',
  MotionProtectOutdoor: '06',
  RangeExtender: '07',
  CombiProtect: '08',
  FireProtectPlus: '09',
  Keypad: '0A',
  SpaceControl: '0B',
  Button: '0C',
  DoubleButton: '0C',
  MotionCam: '0D',
  MotionCamPhod: '0D',
  MotionProtectCurtain: '0E',
  DoorProtectPlus: '0F',
  Transmitter: '11',
  Relay: '12',
  StreetSiren: '14',
  MotionCamOutdoor: '18',
  MotionCamOutdoorPhod: '18',
  KeypadPlus: '19',
  DualCurtainOutdoor: '1A',
  MultiTransmitter: '1C',
  WallSwitch: '1E',
  LightDimmer: '1E',
  Socket: '1F',
  KeypadCombi: '43',
};

/** An event of the device's own kind, such as 20 for its alarm; or one that every device has, such as "ABS_04" for a lost connection. */
export function byDevice({ rooms }: Hub, device: Device, event: string, eventType: EventType): Entry {
  return {
    eventCode: event.startsWith('ABS_') ? `M_${event}` : `M_${SOURCE_CODES[device.deviceType] ?? '0C'}_${event}`,
    eventType,
    sourceObjectName: device.deviceName,
    sourceObjectType: device.deviceType,
    sourceObjectId: device.id,
    sourceRoomName: rooms[device.roomId]?.roomName ?? ' ',
  };
}

export const byUser = ({ id, firstName, lastName }: Pick<Account, 'id' | 'firstName' | 'lastName'>, event: string, eventType: EventType): Entry => ({
  eventCode: `M_22_${event}`,
  eventType,
  sourceObjectName: `${firstName} ${lastName}`.trim(),
  sourceObjectType: 'USER',
  sourceObjectId: id,
  sourceRoomName: ' ',
});

export const byHub = ({ record }: Hub, event: string, eventType: EventType): Entry => ({
  eventCode: `M_21_${event}`,
  eventType,
  sourceObjectName: record.name,
  sourceObjectType: 'HUB',
  sourceObjectId: record.id,
  sourceRoomName: ' ',
});

/** Something that was added to the hub or removed from it, such as a room. */
export const aboutPart = (eventCode: string, name: string, type: string, id: string): Entry => ({
  eventCode,
  eventType: 'LIFECYCLE',
  sourceObjectName: name,
  sourceObjectType: type,
  sourceObjectId: id,
  sourceRoomName: ' ',
});
