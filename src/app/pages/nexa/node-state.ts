import { flag, number } from '#core/records/list-of';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import type { NexaNode } from './nexa-records.ts';

/** How a device is, by what it reported. What it never told is missing, and never reads "off", "0" or "all is well". */
export interface NodeState {
  /** Of a switch: on. Of a sensor: a state in words, or degrees. */
  value?: boolean | number | TextKey;
  lastEventTime?: Date;
  /** Per cent. */
  switchLevelValue?: number;
  /** Per cent. */
  batteryValue?: number;
  /** Watts. */
  power?: number;
  color?: string;
  icon?: IconName;
  /** A theme's colour, for what is switched on. */
  iconColor?: string;
}

/** The first row whose tag a device has decides. */
const TAGS: readonly [tag: string, icon: IconName, iconColor: string][] = [
  ['light', 'bulb', 'warning'],
  ['gaming', 'game-controller', 'dark'],
  ['coffee', 'cafe', 'dark'],
  ['receivers', 'musical-notes', 'secondary'],
  ['tv2', 'tv', 'dark'],
];

const LEAK = 'WATER_DETECTED_UPPERCASE';
/** A device that measures several of these shows the one that stands last here, but a leak before all else. */
const SENSORS: readonly [capability: string, whenTrue: TextKey, whenFalse: TextKey][] = [
  ['notificationContact', 'CLOSED', 'OPEN'],
  ['notificationMotion', 'MOTION_DETECTED', 'NO_MOTION_DETECTED'],
  ['notificationWater', LEAK, 'NO_WARNING'],
  ['notificationButton', 'ON', 'OFF'],
  ['notificationPushButton', 'BUTTON_UNTOUCHED', 'BUTTON_PRESSED'],
];

/** An event that names one of them may change a card. */
const CAPABILITIES = [
  ...SENSORS.map(([capability]) => capability),
  ...['switchBinary', 'switchLevel', 'doorLockMode', 'color', 'temperature', 'power', 'battery', 'notificationTamper'],
];
/** Whether the tiles may look different after this event: also when a device has joined or left. */
export const changesCards = (event: string): boolean => [...CAPABILITIES, '"added"', 'nodeRemoved'].some(word => event.includes(word));

export const has = ({ capabilities }: NexaNode, capability: string): boolean => capabilities.includes(capability);

/** The last report of a capability that the device really has. */
const reportOf = (node: NexaNode, capability: string) => (has(node, capability) ? node.lastEvents[capability] : undefined);
const numberOf = (node: NexaNode, capability: string): number | undefined => number.parse(reportOf(node, capability)?.value);
export const levelOf = (node: NexaNode): number | undefined => {
  const level = numberOf(node, 'switchLevel');
  return level === undefined ? undefined : Math.trunc(Number((100 * level).toFixed(6))); // 0.57 is 57, not 56.99…
};
/** Undefined when the device has reported neither. */
export const flagOf = (node: NexaNode, capability: string): boolean | undefined => flag.parse(reportOf(node, capability)?.value);
export const colorOf = (node: NexaNode): string | undefined => {
  const value = reportOf(node, 'color')?.value;
  return typeof value === 'string' && value ? value : undefined;
};

export function stateOf(node: NexaNode): NodeState {
  const state: NodeState = { ...iconOf(node) };
  const report = (capability: string, value: NodeState['value'] | undefined) => {
    const entry = reportOf(node, capability);
    if (!entry) return;
    if (value === undefined) delete state.value;
    else state.value = value;
    if (entry.time) state.lastEventTime = new Date(entry.time);
  };
  report('switchBinary', flagOf(node, 'switchBinary'));
  report('temperature', numberOf(node, 'temperature'));
  for (const [capability, whenTrue, whenFalse] of SENSORS) {
    if (state.value === LEAK) break; // nothing else that it measures may hide that
    const flag = flagOf(node, capability);
    report(capability, flag === undefined ? undefined : flag ? whenTrue : whenFalse);
  }
  report('switchLevel', state.value);

  const readings = { switchLevelValue: levelOf(node), batteryValue: numberOf(node, 'battery'), power: numberOf(node, 'power'), color: colorOf(node) };
  Object.assign(state, Object.fromEntries(Object.entries(readings).filter(([, value]) => value !== undefined)));
  const tellsAnything = state.value !== undefined || state.switchLevelValue !== undefined;
  return tellsAnything ? state : { ...state, value: 'UNKNOWN' };
}

function iconOf({ tags, capabilities }: NexaNode): Pick<NodeState, 'icon' | 'iconColor'> {
  const isPlug = capabilities.includes('switchBinary') && !capabilities.includes('switchLevel') && (!tags.length || tags.includes('plug'));
  if (isPlug) return { icon: 'power', iconColor: 'success' };
  const [, icon, iconColor] = TAGS.find(([tag]) => tags.includes(tag)) ?? [];
  return icon && iconColor ? { icon, iconColor } : {};
}
