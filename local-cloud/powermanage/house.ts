// What happens in the house itself: somebody arms at the keypad, opens a window, or the line is cut.
import { camerasOf, standsOpen } from './devices.ts';
import { addEvent } from './events.ts';
import type { PowerManage } from './powermanage.ts';
import { KIND, leave, numberOf, targetOf } from './security.ts';
import type { Device, Panel, State } from './state.ts';

/** What people in the house can change, by place. */
export type Snapshot = Record<string, string | boolean>;

/**
 * Copies plain strings and booleans out of the state, so a snapshot stays as it was when the state
 * is changed in place afterwards.
 */
export const snapshotOf = ({ panels }: State): Snapshot =>
  Object.fromEntries(
    Object.values(panels).flatMap(({ serial, connected, partitions, devices }) => [
      [serial, connected],
      ...Object.values(partitions).map(partition => [`${serial}/partition/${partition.id}`, targetOf(partition)]),
      ...Object.values(devices).map(device => [`${serial}/device/${device.id}`, standsOpen(device)]),
    ]),
  );

/** Logs what was changed from outside; an opened window raises the alarm when its partition is armed. */
export function follow(pm: PowerManage, before: Snapshot): void {
  for (const panel of Object.values(pm.state.panels)) {
    const { serial, connected, partitions, devices } = panel;
    if (before[serial] !== connected) addEvent(panel, pm.now(), { kind: connected ? 'online' : 'offline', partitions: [], appointment: 'Control panel' });
    for (const partition of Object.values(partitions)) {
      const target = targetOf(partition);
      // The target is compared, so only a change of what the partition is heading for is logged.
      if (before[`${serial}/partition/${partition.id}`] === target) continue;
      addEvent(panel, pm.now(), { kind: KIND[target], partitions: [numberOf(partition)], appointment: 'Keypad' });
      // A partition put into its exit delay at the keypad has not reached its target yet; `leave`
      // takes it the rest of the way.
      if (target !== 'DISARM' && partition.state !== target) leave(pm, partition, target);
    }
    for (const device of Object.values(devices)) {
      // The exit delay does not count as armed, so people can still go out through a door. A
      // device without partitions is in no armed one.
      const isArmed = Object.values(partitions).some(
        partition => (partition.state === 'AWAY' || partition.state === 'HOME') && device.partitions?.includes(numberOf(partition)),
      );
      // Only the step from closed to open counts: a window that was open in the snapshot raises no
      // second alarm.
      if (isArmed && standsOpen(device) && !before[`${serial}/device/${device.id}`]) raiseAlarm(pm.now(), panel, device);
    }
  }
}

/**
 * Needs a device with partitions, which `follow` has checked by finding an armed one among them.
 */
function raiseAlarm(now: number, panel: Panel, device: Device): void {
  const clips = camerasOf(panel)
    .filter(({ partitions }) => partitions?.some(id => device.partitions!.includes(id)))
    .map(camera => camera.device_number);
  const { event, at } = addEvent(panel, now, { kind: 'burglary', partitions: device.partitions!, appointment: device.name, zone: device.device_number, clips });
  // The alarm is filed under the number of its burglary event, which ties the two together.
  panel.alarms[event] = { event, at, device: device.id, type: 'INTRUSION' };
  device.warnings.push({ type: 'ALARM_IN_MEMORY', severity: 'ALARM' });
  panel.sirenOn = true;
}
