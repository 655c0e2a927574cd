// The Nexa cloud's part of the demo home.
import type { Bridge, NexaState, Node, Room, Value } from '../nexa/state.ts';
import { PASSWORD } from './home.ts';

/** "Home" isn't connected to it yet. */
export const NEXA_ACCOUNT = 'anna@nexa.example.com';
/** Of the system "Flat". */
export const NEXA_ACCOUNT_OF_FLAT = 'flat@nexa.example.com';

/**
 * A fixed moment, not counted back from a clock: the readings carry the same time whenever the
 * state is built, and grow older with the calendar.
 */
const REPORTED = '2026-03-14T18:42:00.000Z';

/**
 * `picture` is the bare name of the file, without its ending.
 */
const room = (name: string, picture: string, favorite = false): Room => ({
  name,
  backURL: `https://nexa-web.example.com/pictures/${picture}.svg`,
  favorite,
});

/** Each reading is a capability; `null` for one that has reported nothing yet. */
const node = (name: string, roomId: string, readings: Record<string, Value>, more: Partial<Node> = {}): Node => ({
  name,
  type: 'ZWave',
  roomId,
  hideInApp: false,
  tags: [],
  capabilities: Object.keys(readings),
  lastEvents: Object.fromEntries(Object.entries(readings).flatMap(([name, value]) => (value === null ? [] : [[name, { value, time: REPORTED }]]))),
  ...more,
});

/**
 * `fields` comes last and replaces defaults whole, such as `joining`. For a latitude of 0, `lat &&
 * 10.75` gives 0 too, so a bridge without a position gets 0 for both instead of half a place.
 */
const bridge = (name: string, lat: number, fields: Pick<Bridge, 'rooms' | 'nodes'> & Partial<Bridge>): Bridge => ({
  name,
  version: '2.4.1',
  info: { cloudOK: true, zwaveOK: true, sunrise: '06:31', sunset: '18:12', location: { lat, lon: lat && 10.75 } },
  run: null,
  isSilent: false,
  joining: null,
  leaving: null,
  ...fields,
});

/**
 * The second argument of a node is a key of `rooms`. Some nodes have none, and the doorbell's '0'
 * matches no room here. The window sensor's `null` reading lists the capability but leaves
 * `lastEvents` empty, while readings of `false` and 0 are kept. `leaving` names a node that
 * exists, the radio, whereas the id in `joining` is not among the nodes yet.
 */
const home = bridge('Home', 59.91, {
  internalIp: '192.168.1.40',
  externalIp: '203.0.113.7',
  rooms: { 1: room('Living room', 'living-room', true), 2: room('Kitchen', 'kitchen', true), 3: room('Bedroom', 'bedroom') },
  nodes: {
    2: node('Floor lamp', '1', { switchBinary: true, switchLevel: 0.559, color: '#FFBF00' }, { tags: ['light'] }),
    3: node('Coffee maker', '2', { switchBinary: false, power: 0 }, { tags: ['coffee'] }),
    4: node('Thermometer', '1', { temperature: 21.5, battery: 82 }),
    5: node('Terrace door', '1', { notificationContact: false, battery: 12 }),
    6: node('Television', '1', { switchBinary: false }, { tags: ['tv2'] }),
    7: node('Dishwasher', '1', { notificationWater: false, battery: 88 }),
    8: node('Reading lamp', '3', { switchBinary: false, switchLevel: 0 }, { tags: ['light'] }),
    9: node('Hall sensor', '', { notificationMotion: false, notificationTamper: false, battery: 35 }),
    10: node('Heater', '1', { switchBinary: true, power: 840 }, { tags: ['plug'] }),
    11: node('Front door', '1', { doorLockMode: false, notificationContact: true, battery: 64 }),
    20: node('Games console', '3', { switchBinary: true }, { tags: ['gaming'] }),
    21: node('Radio', '2', { switchBinary: true }, { tags: ['receivers'] }),
    22: node('Wall button', '3', { notificationButton: false, battery: 49 }),
    23: node('Doorbell', '0', { notificationPushButton: true }),
    24: node('Holiday scene', '', { switchBinary: false }, { type: 'Dummy' }),
    25: node('Window sensor', '3', { notificationTamper: null }),
    26: node('Garden thermometer', '', { temperature: -3.5 }, { type: 'Hideki' }),
    27: node('Repeater', '2', {}, { hideInApp: true }),
  },
  joining: { id: '12', name: 'Plug', capabilities: ['switchBinary'] },
  leaving: '21',
});

/**
 * A latitude of 0 makes its longitude 0 as well.
 */
const summerHouse = bridge('Summer house', 0, {
  rooms: { 1: room('Veranda', 'terrace') },
  nodes: { 2: node('Porch light', '1', { switchBinary: true }, { tags: ['light'] }) },
});
// Set afterwards, because an `info` among the fields would replace the whole default, including
// the sun's times and the location.
summerHouse.info.cloudOK = false;

/**
 * A small bridge with a plug waiting to join; its id, 3, is the next after the one node.
 */
const flat = bridge('Flat', 59.92, {
  rooms: { 1: room('Hall', 'hall') },
  nodes: { 2: node('Ceiling light', '1', { switchBinary: false }, { tags: ['light'] }) },
  joining: { id: '3', name: 'Plug', capabilities: ['switchBinary'] },
});

/**
 * The bridges above are built once, when the module loads. The deep copy gives each caller a state
 * of its own, so what is switched or renamed in one doesn't reach the next. They must stay plain
 * data, since `structuredClone` throws on functions. The ids in an account's `bridges` have to be
 * keys of the `bridges` below.
 */
export const nexaHome = (): NexaState =>
  structuredClone({
    accounts: {
      [NEXA_ACCOUNT]: { password: PASSWORD, bridges: ['NX-20417', 'NX-31880'] },
      [NEXA_ACCOUNT_OF_FLAT]: { password: PASSWORD, bridges: ['NX-50112'] },
    },
    bridges: { 'NX-20417': home, 'NX-31880': summerHouse, 'NX-50112': flat },
    listeners: [],
  });
