// The Crow cloud's part of the demo home.
import type { Clock } from '../clock.ts';
import { historyOf } from '../crow/history.ts';
import {
  TYPES,
  type Area,
  type Climate,
  type CrowState,
  type Keypad,
  type Output,
  type Panel,
  type PanelUser,
  type Readings,
  type Zone,
} from '../crow/state.ts';
import { ANNA, HOME, JONAS, KARI, LAKE_HOUSE, OLD_SHOP, PASSWORD, REMOTE_PASSWORD, SYSTEMS, UNOWNED_PANEL, USER_CODE, type Person } from './home.ts';

/** Kari's user on the panel of "Home", which she is invited to. */
const HOME_INVITATION = { crowId: 3, userCode: '2345', areas: [0] };

export function crowHome(clock: Pick<Clock, 'now'>): CrowState {
  const bindings = SYSTEMS.filter(({ vendor }) => vendor === 'crow').flatMap(({ serial, name, owner, members }) =>
    [owner, ...members].map((person, index) => ({
      account: person.email,
      mac: serial,
      name,
      user: index + 1,
      user_code: USER_CODE,
      remote_access_password: REMOTE_PASSWORD,
    })),
  );
  return {
    accounts: Object.fromEntries(
      [ANNA, JONAS, KARI].map(({ email, firstname, lastname }) => [
        email,
        { email, first_name: firstname, last_name: lastname, password: PASSWORD, tokens: [] },
      ]),
    ),
    panels: {
      [HOME.serial]: home(clock),
      [LAKE_HOUSE.serial]: lakeHouse(clock),
      [OLD_SHOP.serial]: smallPanel('Shop', ['Entrance', 'Shop window', 'Storeroom']),
      [UNOWNED_PANEL.serial]: smallPanel('Boathouse', ['Boathouse door', 'Slipway gate', 'Workbench'], { firstname: 'Main', lastname: 'User' }),
    },
    panel_users: Object.fromEntries(bindings.map((binding, index) => [index + 11, binding])),
  };
}

function home(clock: Pick<Clock, 'now'>): Panel {
  const [house, garage] = [[0], [1]];
  const panel: Panel = {
    ...emptyPanel(),
    areas: { 0: area('House'), 1: area('Garage', { stay_exit_delay: 0 }) },
    zones: zones([
      zone('Front door', TYPES.doorContact, house, { rssi: 88, temperature: 20 }),
      zone('Terrace door', TYPES.magnet, house, { state: true, rssi: 71, temperature: 21 }),
      zone('Kitchen window', TYPES.magnet, house, { rssi: 76, temperature: 22 }),
      zone('Bedroom window', TYPES.magnet, house, { rssi: 64, temperature: 18 }),
      zone('Living room', TYPES.camera, house, { device_config: { camera: 1 } }),
      zone('Hallway', TYPES.motion, house),
      zone('Study', TYPES.glassBreak, house, { rssi: 58 }),
      zone('Bathroom floor', TYPES.flood, house, { rssi: 61 }),
      zone('Landing smoke detector', TYPES.smoke, house),
      zone('Garage door', TYPES.doorContact, garage, { rssi: 43 }),
      zone('Workshop corner', TYPES.motion, garage, { battery_low: true, battery: 8, rssi: 37 }),
      zone('Garden', TYPES.outdoorCamera, undefined, { device_config: { camera: 1 }, rssi: 52 }),
      zone('Living room temperature', TYPES.climate, undefined, { dect_id: { unit_type: 270, ipud: 40_013 } }),
      zone('Living room humidity', TYPES.climate, undefined, { dect_id: { unit_type: 271, ipud: 40_013 } }),
      zone('Living room pressure', TYPES.climate, undefined, { dect_id: { unit_type: 272, ipud: 40_013 } }),
      zone('Bedroom air', TYPES.airQuality, undefined),
      zone('Outside', TYPES.outsideTemperature, undefined, { dect_id: { unit_type: 32_753, ipud: 40_017 }, rssi: 49 }),
      zone('Indoor siren', TYPES.siren, house),
    ]),
    climate: {
      13: climate({ temperature: 2150 }),
      14: climate({ humidity: 4120 }),
      15: climate({ air_pressure: 1013 }),
      16: climate({ temperature: 1890, humidity: 4650, air_pressure: 1012, gas_value: 46 }),
      17: climate({ temperature: 1240 }, 4),
    },
    outputs: numbered([
      output('Garden lights', TYPES.relay, { rssi: 66 }),
      output('Café machine', TYPES.socket, { state: true, rssi: 82, temperature: 24 }),
      output('Garage heater', TYPES.socket, { rssi: 41, temperature: 12 }),
      output('Sauna', TYPES.relay, { rssi: 0, online: false }),
      output('Front door lock', TYPES.lock, { state: true, rssi: 79 }),
    ]),
    keypads: numbered([keypad('Hall keypad', { rssi: 91, temperature: 21 }), keypad('Garage keypad', { rssi: 38, temperature: 11, battery_low: true })]),
    users: numbered([
      owner(ANNA),
      { ...owner(JONAS), can_edit_all_users: false },
      { ...owner(KARI), user_code: HOME_INVITATION.userCode, areas: HOME_INVITATION.areas, can_edit_all_users: false },
      {
        ...owner({ firstname: 'Emma', lastname: 'Berg' }),
        user_code: '2468',
        pendant_id: '30117',
        pendant_allow: true,
        pendant_battery_low: true,
        can_edit_all_users: false,
      },
      {
        ...owner({ firstname: 'Cleaning', lastname: 'Team' }),
        user_code: '1357',
        stay: false,
        disarm_stay: false,
        areas: [0],
        can_edit_himself: false,
        can_edit_all_users: false,
      },
    ]),
    recipients: numbered([recipient(ANNA.email, ['alarm', 'troubles', 'arm'], true), recipient('grandma@example.com', ['alarm'])]),
    phone: ['+47 900 00 101', '+47 900 00 102', '', '', '', ''],
    troubles: { mains_power_lost: true, backup_battery_low: false, phone_line_fault: false, radio_jamming: false },
  };
  return { ...panel, ...historyOf(panel, clock.now(), { days: 30, people: ['Anna Berg', 'Jonas Berg', 'Emma Berg'] }) };
}

function lakeHouse(clock: Pick<Clock, 'now'>): Panel {
  const panel = smallPanel('Lake house', ['Veranda door', 'Lake window', 'Sitting room']);
  Object.assign(panel.areas[0]!, { state: 'armed', exit_delay: 30, stay_exit_delay: 10 });
  panel.outputs = numbered([output('Heating', TYPES.relay, { state: true, rssi: 60, temperature: 9 })]);
  return { ...panel, ...historyOf(panel, clock.now(), { days: 4, people: ['Anna Berg'] }) };
}

/** One area with a door, a window and a motion detector. */
function smallPanel(name: string, [door, window, room]: [string, string, string], user: Parameters<typeof owner>[0] = ANNA): Panel {
  return {
    ...emptyPanel(),
    areas: { 0: area(name, { exit_delay: 10 }) },
    zones: zones([zone(door, TYPES.doorContact, [0]), zone(window, TYPES.magnet, [0]), zone(room, TYPES.motion, [0])]),
    keypads: numbered([keypad('Keypad')]),
    users: numbered([owner(user)]),
  };
}

const emptyPanel = (): Panel => ({
  state: 'ONLINE',
  version: '7.24',
  latitude: 59.91,
  longitude: 10.75,
  remote_access_password: REMOTE_PASSWORD,
  maintenance_until: null,
  areas: {},
  zones: {},
  outputs: {},
  keypads: {},
  users: {},
  recipients: {},
  phone: ['', '', '', '', '', ''],
  troubles: {},
  climate: {},
  pictures: {},
  events: {},
  modules: {
    ethernet: { ip: '192.168.1.40', mask: '255.255.255.0', gateway: '192.168.1.1' },
    wifi: { ip: '192.168.1.41', mask: '255.255.255.0', dns: '192.168.1.1', ssid: 'Berg', rssi: 72, gateway: '192.168.1.1' },
    gsm: {
      ip: '10.64.12.9',
      mask: '255.255.255.255',
      dns: '10.64.0.1',
      imei: '350000000000017',
      rssi: 58,
      gateway: '10.64.12.1',
      provider: 'Nordic Mobile',
      status_desc: 'Registered',
    },
  },
});

const numbered = <R>(records: R[]): Record<string, R> => Object.fromEntries(records.map((record, index) => [index + 1, record]));

const area = (name: string, rest: Partial<Area> = {}): Area => ({
  name,
  state: 'disarmed',
  exit_delay: 4,
  stay_exit_delay: 4,
  panic_alarm: false,
  zone24H_alarm: false,
  ...rest,
});

const device = (name: string, type: number) => ({ name, type, state: false, tamper_alarm: false, battery_low: false, supervision_alarm: false });

/** Each has a radio unit of its own, unless it says otherwise. */
const zones = (list: Zone[]): Record<string, Zone> =>
  numbered(list.map((one, index) => ({ ...one, dect_id: { ...one.dect_id, ipud: one.dect_id.ipud || 40_001 + index } })));

const zone = (name: string, type: number, areas: number[] | undefined, rest: Partial<Zone> = {}): Zone => ({
  ...device(name, type),
  bypass: false,
  ...(areas && { areas }),
  battery: 92,
  rssi: 74,
  dect_id: { unit_type: type, ipud: 0 },
  device_config: { camera: 0 },
  ...rest,
});

const output = (name: string, type: number, rest: Partial<Output> = {}): Output => ({ ...device(name, type), ...rest });

const keypad = (name: string, rest: Partial<Keypad> = {}): Keypad => ({ ...device(name, TYPES.keypad), active: true, rssi: 80, temperature: 20, ...rest });

const climate = (values: Readings, swing = 1): Climate => ({ ...values, usual: { ...values, swing } });

const owner = ({ firstname, lastname }: Pick<Person, 'firstname' | 'lastname'>): PanelUser => ({
  name: `${firstname} ${lastname}`,
  user_code: USER_CODE,
  remote: true,
  arm: true,
  stay: true,
  disarm: true,
  disarm_stay: true,
  can_edit_himself: true,
  can_edit_all_users: true,
  areas: [0, 1],
});

const recipient = (key: string, wanted: string[], receive_pictures = false) => ({
  key,
  receive_pictures,
  notifications_filter: Object.fromEntries(
    ['troubles', 'arm', 'alarm', 'information', 'configuration', 'take_picture', 'user_association', 'all'].map(name => [name, wanted.includes(name)]),
  ),
});
