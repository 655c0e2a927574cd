import type { ZwaveDeviceRecord, ZwaveInterfaces } from './zwave-data.service.ts';
import { devicesOf, installationOf } from './zwave-devices.ts';

const record = (...endpoints: ZwaveInterfaces[]): ZwaveDeviceRecord => ({
  id: 'doc',
  data: { id: 4, endpoints: endpoints.map(interfaces => ({ interfaces })) },
});
const power = (state?: string, utime = '9') => ({ id: '401', zwif_switch_get_passiv: { switch: { ...(state && { state }), utime } } });
const lock = (mode?: string) => ({ id: '601', zwif_dlck_get_passiv: { dlck_op: { ...(mode && { mode }), cond: '3', utime: '9' } } });
const meter = (value: string, unit: string) => ({ meter: { value, unit } });

it.each<[string, ZwaveInterfaces[], object]>([
  ['a switch that is on', [{ SWITCH_BINARY: power('255') }], { type: 'SWITCH_BINARY', ifd: '401', state: true, utime: '9' }],
  ['a switch that is off', [{ SWITCH_BINARY: power('0') }], { state: false }],
  ['a switch without a reading', [{ SWITCH_BINARY: power() }], { state: true }],
  ['a locked lock', [{ DOOR_LOCK: lock('255') }], { type: 'DOOR_LOCK', ifd: '601', state: false, cond: '3' }],
  ['an open lock', [{ DOOR_LOCK: lock('0') }], { state: true }],
  ['a lock that is open for a while', [{ DOOR_LOCK: lock('1') }], { state: undefined }],
  ['a lock that tells nothing', [{ DOOR_LOCK: lock() }], { state: undefined }],
  ['a lock with a switch', [{ SWITCH_BINARY: power('255'), DOOR_LOCK: lock('255') }], { type: 'DOOR_LOCK', ifd: '601', icon: 'key' }],
  ['two sockets: the first, which is commanded', [{ SWITCH_BINARY: power('0') }, { SWITCH_BINARY: power('255', '10') }], { state: false, utime: '9' }],
  ['a battery that tells no number', [{ BATTERY: { id: '1', zwif_battery_get_passiv: { battery: { level: 'odd' } } } }], { battery: '' }],
  ['a sensor', [{ BATTERY: { id: '1', zwif_battery_get_passiv: { battery: { level: '0', utime: '0' } } } }], { icon: 'logo-rss', battery: '0', utime: '0' }],
  [
    'what a meter says, but nothing that is zero or below',
    [{ METER: { id: '1', zwif_meter_get_passiv: [meter('10.000', '0'), meter('12.3456', '2'), meter('0.000', '4'), meter('-1.5', '5'), meter('3', '1')] } }],
    { readings: ['10.00kWh', '12.35W', '3.00'] },
  ],
])('reads %s', (_, endpoints, expected) => {
  expect(devicesOf([record(...endpoints)])).toEqual([expect.objectContaining({ device_id: 4, doc_id: 'doc', name: '', ...expected })]);
});

it('leaves out a device without endpoints', () => expect(devicesOf([record()])).toEqual([]));

it.each([
  [{}, 'none'],
  [{ installed: true }, 'installed'],
  [{ pending: true }, 'installing'],
  [{ installed: true, inProgress: true }, 'uninstalling'],
  [{ installed: true, error: true }, 'failed'],
])('tells how far the gateway is: %o', (installationStatus, installation) => expect(installationOf({ installationStatus })).toBe(installation));
