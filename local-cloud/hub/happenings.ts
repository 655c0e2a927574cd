// What happened in the home without an app: somebody opened a door, used the keypad, or the power failed.
import { isGuarded } from './arming-state.ts';
import { byDevice, byHub, byUser } from './events.ts';
import type { HubCloud } from './hub-cloud.ts';
import type { Device, Hub, LogEntry } from './state.ts';

type EventType = LogEntry['eventType'];
/** The event when the field turns true, and the one when it turns false. */
type Events = readonly [onTrue: string, whenTrue: EventType, onFalse: string, whenFalse: EventType];

/**
 * A field set to true picks the first pair and one set to false the second: online going false
 * gives ABS_04 as a MALFUNCTION. The door contact is missing here because it counts only while
 * guarded.
 */
const DEVICE_EVENTS: Record<string, Events> = {
  tampered: ['ABS_00', 'MALFUNCTION', 'ABS_01', 'FUNCTION_RECOVERED'],
  online: ['ABS_05', 'FUNCTION_RECOVERED', 'ABS_04', 'MALFUNCTION'],
  leakDetected: ['20', 'ALARM', '21', 'ALARM'],
  smokeAlarmDetected: ['20', 'ALARM', '21', 'ALARM'],
  coAlarmDetected: ['30', 'ALARM', '31', 'ALARM'],
};
const HUB_EVENTS: Record<string, Events> = {
  externallyPowered: ['01', 'FUNCTION_RECOVERED', '00', 'MALFUNCTION'],
  tampered: ['04', 'MALFUNCTION', '05', 'FUNCTION_RECOVERED'],
};

/** Remembers how the hubs were, and logs what has changed since. */
export class Happenings {
  readonly #cloud: HubCloud;
  #before: Record<string, Hub> = {};

  constructor(cloud: HubCloud) {
    this.#cloud = cloud;
    this.remember();
  }

  remember(): void {
    // Logs are left out of the copy, since the comparison does not read them and they keep
    // growing.
    const known = Object.values(this.#cloud.state.hubs).map(({ logs: _, ...hub }) => [hub.record.id, hub]);
    // Without a deep copy, before and now would be the same objects and no change would ever show.
    this.#before = structuredClone(Object.fromEntries(known));
  }

  log(): void {
    for (const hub of Object.values(this.#cloud.state.hubs)) {
      const before = this.#before[hub.record.id];
      // A hub that was not there last time has nothing to be compared with; it is just remembered
      // for the next round.
      if (before) this.#compare(before, hub);
    }
    // Remembering comes last, so that each change is logged once and not again at the next call.
    this.remember();
  }

  #compare(before: Hub, hub: Hub): void {
    const log = (entry: Omit<LogEntry, 'timestamp'>) => void this.#cloud.log(hub, entry);
    for (const [field, events] of Object.entries(HUB_EVENTS)) {
      const now = hub.record[field];
      if (now !== before.record[field]) log(byHub(hub, events[now ? 0 : 2], events[now ? 1 : 3]));
    }
    // Only the step between no channel and some channel counts: going from two to one logs
    // nothing, from one to none logs 0A.
    if (
      hub.record.activeChannels.length !== before.record.activeChannels.length &&
      !(hub.record.activeChannels.length && before.record.activeChannels.length)
    ) {
      log(hub.record.activeChannels.length ? byHub(hub, '0B', 'FUNCTION_RECOVERED') : byHub(hub, '0A', 'MALFUNCTION'));
    }
    for (const device of Object.values(hub.devices)) {
      const old = before.devices[device.id];
      // A device added since the last look has no earlier values, so its first state is not
      // reported as a change.
      if (!old) continue;
      for (const [field, events] of Object.entries(DEVICE_EVENTS)) {
        if (device[field] !== old[field]) log(byDevice(hub, device, events[device[field] ? 0 : 2], events[device[field] ? 1 : 3]));
      }
      // Guarding is judged by the present state, so arming and opening between two looks still
      // gives an alarm.
      if (device['reedClosed'] !== old['reedClosed'] && isGuarded(hub, device)) log(byDevice(hub, device, device['reedClosed'] ? '21' : '20', 'ALARM'));
    }
    this.#compareArming(before, hub, log);
    // Comparing ids logs a request once while it waits, and logs nothing when it is gone.
    if (hub.accessRequest && hub.accessRequest.requestId !== before.accessRequest?.requestId) {
      log(byUser({ id: '', firstName: hub.accessRequest.proName, lastName: '' }, '0D', 'COMMON'));
    }
  }

  /** Without an app, people use the keypad. */
  #compareArming(before: Hub, hub: Hub, log: (entry: Omit<LogEntry, 'timestamp'>) => void): void {
    const keypad: Device | undefined = Object.values(hub.devices).find(({ deviceType }) => deviceType.startsWith('Keypad'));
    if (!keypad) return;
    // The first pair is the hub as a whole, the rest its groups. A group that is new since then
    // counts as not armed before.
    const arming = [[before.armed, hub.armed], ...Object.values(hub.groups).map(({ id, state }) => [before.groups[id]?.state === 'ARMED', state === 'ARMED'])];
    for (const [was, is] of arming) if (was !== is) log(byDevice(hub, keypad, is ? '21' : '20', 'SECURITY'));
    if (before.nightMode !== hub.nightMode) log(byDevice(hub, keypad, hub.nightMode ? '22' : '28', 'SECURITY'));
  }
}
