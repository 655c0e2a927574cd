import type { Device, Hub } from './state.ts';

/** The hub's own word for its state. */
export function stateOf({ record, armed, nightMode, groups }: Hub): string {
  if (!record.groupsEnabled) return armed ? 'ARMED' : nightMode ? 'NIGHT_MODE' : 'DISARMED';
  const states = Object.values(groups).map(group => group.state);
  const night = nightMode ? 'NIGHT_MODE_ON' : 'NIGHT_MODE_OFF';
  if (!states.includes('ARMED')) return `DISARMED_${night}`;
  // There is no word for "everything armed, night mode on". This one keeps what people can still switch off.
  return states.includes('DISARMED') || nightMode ? `PARTIALLY_ARMED_${night}` : 'ARMED';
}

/** Only then settings may be changed. */
export const isDisarmed = (hub: Hub): boolean => ['DISARMED', 'DISARMED_NIGHT_MODE_OFF'].includes(stateOf(hub));

/** Whether the hub raises an alarm when the device detects something. */
export function isGuarded({ record, armed, nightMode, groups }: Hub, device: Device): boolean {
  const isArmed = record.groupsEnabled ? groups[device.groupId ?? '']?.state === 'ARMED' : armed;
  return isArmed || !!device.alwaysActive || (nightMode && !!device.nightModeArm);
}
