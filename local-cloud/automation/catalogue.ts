// What rules can be made of: in the product, data that somebody maintains outside of the app.
import type { Data } from '../backend/values.ts';
import { TYPES } from '../crow/state.ts';

/** Colours of the buttons. */
const COLORS: Record<string, string> = {
  ARMED: 'danger',
  OPEN: 'danger',
  UNLOCKED: 'danger',
  ALARM: 'danger',
  OFFLINE: 'warning',
  STAY: 'quaternary',
  NIGHT_MODE: 'quaternary',
};
const color = (name: string) => COLORS[name] ?? 'success';

interface Entry extends Data {
  eventType: 'CROW' | 'AJAX' | 'TYCO_SIA' | 'TYCO_ZWAVE' | 'DAHUA';
  name: string;
  deviceType: string;
  deviceTypeIDs?: readonly string[];
  shortName?: string;
}

/** `values` tells what the attribute then is; of a hub also the word for the event. */
const condition = (entry: Entry, attribute: string, values: Record<string, unknown>): Data => ({
  type: 'condition',
  multiplePickable: false,
  disabledAsTrigger: false,
  disabledAsCondition: false,
  ...entry,
  statuses: Object.entries(values).map(([name, value]) => {
    const test = { name: attribute, value };
    return {
      name,
      color: color(name),
      attributes: entry.eventType === 'TYCO_ZWAVE' ? test : [test],
      ...(entry.eventType === 'AJAX' && { triggerName: `${entry.deviceType}_${name}` }),
    };
  }),
});

const action = (eventType: Entry['eventType'], deviceType: string, name: string, more: Data = {}): Data => ({
  type: 'action',
  eventType,
  deviceType,
  name,
  disabled: false,
  ...more,
});

const OPENINGS = [TYPES.magnet, TYPES.doorContact].map(String);
const MOTION = [TYPES.motion, TYPES.camera, TYPES.outdoorCamera].map(String);
const SWITCHES = ['Socket', 'Relay', 'WallSwitch', 'LightDimmer'];

const ENTRIES: Data[] = [
  condition({ eventType: 'CROW', name: 'AREA_STATE', deviceType: 'AREA' }, 'state', { ARMED: 'armed', STAY: 'stay_armed', DISARMED: 'disarmed' }),
  condition({ eventType: 'CROW', name: 'OUTPUT_STATE', deviceType: 'OUTPUT' }, 'state', { ON: true, OFF: false }),
  condition({ eventType: 'CROW', name: 'ZONE_STATE', deviceType: 'ZONE', deviceTypeIDs: OPENINGS, shortName: 'CONTACT', multiplePickable: true }, 'state', {
    OPEN: true,
    CLOSED: false,
  }),
  // The same zones, under another name. An alarm is over in a moment: nothing to be a condition.
  condition(
    { eventType: 'CROW', name: 'ZONE_ALARM', deviceType: 'ZONE', deviceTypeIDs: [...OPENINGS, ...MOTION], shortName: 'ZONE', disabledAsCondition: true },
    'alarm',
    {
      ALARM: true,
    },
  ),

  condition({ eventType: 'TYCO_SIA', name: 'PARTITION_STATE', deviceType: 'PARTITION' }, 'state', { ARMED: 'AWAY', STAY: 'HOME', DISARMED: 'DISARM' }),
  condition(
    {
      eventType: 'TYCO_SIA',
      name: 'ZONE_ALARM',
      deviceType: 'ZONE',
      deviceTypeIDs: ['CONTACT', 'CONTACT_V', 'MOTION_CAMERA', 'S_SMOKE_AND_HEAT', 'FLOOD_PROBE'],
    },
    'alarm',
    {
      ALARM: true,
    },
  ),
  condition({ eventType: 'TYCO_ZWAVE', name: 'SWITCH_STATE', deviceType: 'SWITCH_BINARY' }, 'state', { ON: '255', OFF: '0' }),
  condition({ eventType: 'TYCO_ZWAVE', name: 'LOCK_STATE', deviceType: 'DOOR_LOCK', multiplePickable: true }, 'mode', { LOCKED: '255', UNLOCKED: '0' }),

  condition(
    { eventType: 'AJAX', name: 'DOOR_STATE', deviceType: 'DEVICE', deviceTypeIDs: ['DoorProtect', 'DoorProtectPlus'], multiplePickable: true },
    'reedClosed',
    {
      OPEN: false,
      CLOSED: true,
    },
  ),
  condition({ eventType: 'AJAX', name: 'DEVICE_CONNECTION', deviceType: 'DEVICE', deviceTypeIDs: ['All'], disabledAsCondition: true }, 'online', {
    OFFLINE: false,
    ONLINE: true,
  }),
  condition({ eventType: 'AJAX', name: 'GROUP_STATE', deviceType: 'GROUP' }, 'state', { ARMED: 'ARMED', DISARMED: 'DISARMED' }),
  condition({ eventType: 'AJAX', name: 'HUB_STATE', deviceType: 'HUB' }, 'state', { ARMED: 'ARMED', NIGHT_MODE: 'NIGHT_MODE', DISARMED: 'DISARMED' }),

  condition({ eventType: 'DAHUA', name: 'CAMERA_MOTION', deviceType: 'DAHUA', shortName: 'VIDEO', disabledAsCondition: true }, 'motion', { DETECTED: true }),
  condition({ eventType: 'DAHUA', name: 'CAMERA_STATE', deviceType: 'DAHUA', disabledAsTrigger: true }, 'status', { ONLINE: 'online', OFFLINE: 'offline' }),

  ...['SWITCH_ON', 'SWITCH_OFF'].map(name => action('CROW', 'OUTPUT', name)),
  ...['ARM', 'STAY', 'DISARM'].map(name => action('CROW', 'AREA', name)),
  action('CROW', 'ZONE', 'BYPASS'),
  action('CROW', 'CAMERA', 'TAKE_PICTURE'),
  ...['ARM', 'STAY', 'DISARM'].map(name => action('TYCO_SIA', 'PARTITION', name)),
  ...['ON', 'OFF'].map(name => action('TYCO_ZWAVE', 'SWITCH_BINARY', name)),
  ...['LOCK', 'UNLOCK'].map(name => action('TYCO_ZWAVE', 'DOOR_LOCK', name)),
  ...['SWITCH_ON', 'SWITCH_OFF'].map(name => action('AJAX', 'DEVICE', name, { deviceTypeIDs: SWITCHES })),
  ...['ARM', 'DISARM'].map(name => action('AJAX', 'GROUP', name)),
  ...['NIGHT_MODE_ON', 'NIGHT_MODE_OFF'].map(name => action('AJAX', 'HUB', name)),
  action('DAHUA', 'DAHUA', 'CREATE_SNAPSHOT'),
  action('DAHUA', 'DAHUA', 'TAKE_PICTURE', { disabled: true }), // gave way to the one above
];

export const catalogueOfHomes = (): Record<string, Data> =>
  Object.fromEntries(ENTRIES.map(entry => [`CrowAutomationConditions/${entry['type']}-${entry['eventType']}-${entry['deviceType']}-${entry['name']}`, entry]));
