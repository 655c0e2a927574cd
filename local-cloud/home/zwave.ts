/** The Z-Wave gateway of "Cabin", as the backend mirrors it in the document store. The other panels have none. */
import type { Data } from '../backend/values.ts';
import type { Clock } from '../clock.ts';
import { CABIN } from './home.ts';

export const GATEWAY = `gw-${CABIN.serial}`;

/** When a node reported last, in seconds. "0": it doesn't answer. */
export const reportTime = (clock: Pick<Clock, 'now'>): string => String(Math.floor(clock.now() / 1000));

const switched = (id: string, isOn: boolean, utime: string): Data => ({ id, zwif_switch_get_passiv: { switch: { state: isOn ? '255' : '0', utime } } });
const lock = (id: string, mode: string, cond: string, utime: string): Data => ({ id, zwif_dlck_get_passiv: { dlck_op: { mode, cond, utime } } });
const battery = (id: string, level: string, utime: string): Data => ({ id, zwif_battery_get_passiv: { battery: { level, utime } } });
const meter = (id: string, kilowattHours: string, watts: string): Data => ({
  id,
  zwif_meter_get_passiv: [{ meter: { value: kilowattHours, unit: '0' } }, { meter: { value: watts, unit: '2' } }, { meter: { value: '231.400', unit: '4' } }],
});

/** Milliseconds until a device has done what it was told; "never" for one whose answers get lost. */
export type AnswersAfter = number | 'never';

function zwaveDevice(clock: Clock, node: string, name: string, interfaces: Data | Data[], more: { failed?: true; answersAfter?: AnswersAfter } = {}): Data {
  const endpoints = [interfaces].flat().map(interfaces => ({ interfaces }));
  return { id: `node-${node}`, name, removed: false, lastUpdated: clock.iso(), data: { id: node, endpoints, ...more } };
}

/** What joins the gateway when somebody presses the button of a new device. */
export const newPlug = (clock: Clock, node: string): Data =>
  zwaveDevice(clock, node, '', { SWITCH_BINARY: switched(`${node}01`, false, reportTime(clock)), METER: meter(`${node}02`, '0.000', '0.000') });

export function zwaveOfHome(clock: Clock): Record<string, Data> {
  const now = reportTime(clock);
  const devices = [
    zwaveDevice(clock, '4', 'Porch light', { SWITCH_BINARY: switched('401', true, now), METER: meter('402', '3.412', '8.900') }),
    zwaveDevice(clock, '5', 'Panel heater', { SWITCH_BINARY: switched('501', false, now), METER: meter('502', '412.870', '0.000') }),
    zwaveDevice(clock, '6', 'Front door', { DOOR_LOCK: lock('601', '255', '1', now), BATTERY: battery('602', '82', now) }),
    // Stands open, so it can't be locked.
    zwaveDevice(clock, '7', 'Shed door', { DOOR_LOCK: lock('701', '0', '2', now), BATTERY: battery('702', '255', now) }),
    // Sleeps, and wakes up some seconds after a command.
    zwaveDevice(clock, '8', 'Water heater', { SWITCH_BINARY: switched('801', false, '0') }),
    // Unplugged long ago: it never answers, and can be removed as failed.
    zwaveDevice(clock, '9', 'Old lamp', { SWITCH_BINARY: switched('901', false, '0') }, { failed: true }),
    zwaveDevice(clock, '11', '', { BATTERY: battery('1101', '64', now) }),
    // Two sockets; the app commands the first.
    zwaveDevice(clock, '12', 'Workbench', [{ SWITCH_BINARY: switched('1201', false, now) }, { SWITCH_BINARY: switched('1202', false, now) }]),
    // Saves its battery: it wakes up 20 seconds after a command.
    zwaveDevice(clock, '13', 'Boat house', { DOOR_LOCK: lock('1301', '255', '1', '0'), BATTERY: battery('1302', '55', '0') }, { answersAfter: 20_000 }),
    zwaveDevice(clock, '14', 'Well pump', { SWITCH_BINARY: switched('1401', false, now) }, { answersAfter: 'never' }),
  ];
  return {
    [`ZwaveData/${GATEWAY}`]: {
      id: GATEWAY,
      connected: true,
      installationStatus: { installed: true, inProgress: false, pending: false, error: false },
      operation: null,
    },
    ...Object.fromEntries(devices.map(device => [`ZwaveData/${GATEWAY}/devices/${device['id'] as string}`, device])),
  };
}
