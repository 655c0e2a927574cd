/** The hubs of the demo home, and who has an account with their cloud. */
import { createHash } from 'node:crypto';
import { newDevice } from '../hub/device-types.ts';
import { newMember } from '../hub/members.ts';
import { drawing } from '../hub/pictures.ts';
import type { Account, Device, Group, Hub, HubRecord, HubState, Member, Room } from '../hub/state.ts';
import { ANNA, FLAT, JONAS, KARI, PASSWORD, UNREGISTERED_HUB, type Person } from './home.ts';
import { historyOfFlat } from './hub-history.ts';

/** Devices that nobody has linked yet, by the code printed on them. */
const NEW_DEVICES = {
  '2B7C4D101': { deviceType: 'DoorProtect', color: 'WHITE' },
  '5E90A3': { deviceType: 'Socket', color: 'BLACK' },
  '7A14C8F2033': { deviceType: 'LeaksProtect', color: 'WHITE' },
};

/**
 * Built while the module loads, which works because `installer` and `account` are hoisted function
 * declarations. `byId`, `rights` and `jonas` further down are constants and can't be used that
 * early.
 */
const NORA = installer('nora', 'Nora', 'Vik', '+4740000011');
const EVEN = installer('even', 'Even', 'Dahl', '+4740000012');

/**
 * Builds a fresh state around `now`, which only the history of the flat needs. Accounts are keyed
 * by id and copied, because the two installers are shared constants: without the copy, a change in
 * one state would show up in the next. The codes of new devices are cut to eight characters, so
 * '2B7C4D101' is found under '2B7C4D10', while the shorter '5E90A3' stays as it is.
 */
export function hubStateOfHome(now: number): HubState {
  const accounts = [account(ANNA, '+4740000001'), account(JONAS, '+4740000002'), NORA, EVEN];
  return {
    accounts: Object.fromEntries(accounts.map(each => [each.id, { ...each }])),
    sessions: {},
    refreshTokens: {},
    pictures: {},
    requests: { minute: 0, count: {} },
    hubs: { [FLAT.serial]: flat(now), [UNREGISTERED_HUB.serial]: emptyHub(UNREGISTERED_HUB.serial, UNREGISTERED_HUB.name, UNREGISTERED_HUB.key, 'BLACK') },
    newDevices: Object.fromEntries(Object.entries(NEW_DEVICES).map(([code, device]) => [code.slice(0, 8), device])),
    settings: { requestsPerMinute: 1000, sessionMinutes: 15, searchSeconds: 30 },
  };
}

/**
 * The person's uid becomes the account's id, which members, cards and monitoring refer to, and the
 * email becomes the login.
 */
function account({ uid, email, firstname, lastname }: Person, phone: string, role: Account['role'] = 'USER'): Account {
  // Everyone shares the demo password, kept as the hex digest of its SHA-256. A login has to be
  // hashed the same way to match.
  const passwordHash = createHash('sha256').update(PASSWORD).digest('hex');
  return { id: uid, login: email, phone, passwordHash, firstName: firstname, lastName: lastname, role, confirmed: true };
}

/**
 * Installers don't live in the home, so a person is made up for them here, with the uid as the
 * first part of the email. The role 'PRO' is what sets them apart from the residents.
 */
function installer(uid: string, firstname: string, lastname: string, phone: string): Account {
  return account({ uid, email: `${uid}@north-alarm.example.com`, firstname, lastname, about: 'installer' }, phone, 'PRO');
}

/**
 * Serves as it is for the hub that isn't registered, and as the base that `flat` fills in. Each
 * call builds new nested objects, so filling one hub leaves the other alone.
 */
function emptyHub(id: string, name: string, key: string, color: string): Hub {
  const record: HubRecord = {
    id,
    name,
    color,
    hubSubtype: 'HUB_2_PLUS',
    groupsEnabled: false,
    battery: { chargeLevelPercentage: 100 },
    wifi: { signalLevel: 'STRONG' },
    gsm: { networkStatus: '4G', signalLevel: 'NORMAL', simCards: [{ number: '+4759000001' }, { number: null }], activeSimCard: 0 },
    tampered: false,
    externallyPowered: true,
    activeChannels: ['ETHERNET', 'WIFI', 'GSM'],
    noiseLevel: { avgValueDataChannel: -92, avgValueChannel1: -95, avgValueChannel2: -97, high: false },
    photoOnDemandDetails: { enabledOnDemandPhotoFeatures: ['MAKE_PHOTO_COMMAND'] },
    timeZone: 'Europe/Oslo',
    ledBrightnessLevel: 5,
  };
  // `groups` is empty, in keeping with `groupsEnabled: false` in the record; whoever adds groups
  // has to switch that on too, as `flat` does.
  return {
    key,
    record,
    armed: false,
    nightMode: false,
    groups: {},
    rooms: {},
    devices: {},
    users: {},
    invites: [],
    monitoring: {},
    accessRequest: null,
    accessCodes: {},
    cards: {},
    cardOperation: null,
    cardIsFull: false,
    cardWaitsAt: null,
    logs: {},
  };
}

// ── Flat ────────────────────────────────────────────────────────────────────────────────────────────────────────────

const INDOORS = '00000001';
/**
 * Groups, devices and rights all refer to these two ids. A device at the place 'terrace' belongs
 * to this one, and a device anywhere else to the one indoors.
 */
const TERRACE = '00000002';

/**
 * Starts disarmed and takes part when the whole hub is armed or disarmed.
 */
const group = (id: string, groupName: string, picture: string): Group => ({
  id,
  groupName,
  state: 'DISARMED',
  bulkArmInvolved: true,
  bulkDisarmInvolved: true,
  imageUrls: drawing(picture),
});

/**
 * The order of the keys decides the rooms' ids. A new place belongs at the end: put in the middle,
 * it would shift the ids of those after it.
 */
const ROOMS = { hall: 'Hall', living: 'Living room', kitchen: 'Kitchen', bedroom: 'Bedroom', bathroom: 'Bathroom', terrace: 'Terrace' };
type Place = keyof typeof ROOMS;
/**
 * Position from 1, filled up with 'A' to eight characters: 'hall' gives 'AAAAAAA1' and 'terrace'
 * gives 'AAAAAAA6'.
 */
const roomId = (place: Place): string => String(Object.keys(ROOMS).indexOf(place) + 1).padStart(8, 'A');

/**
 * Fills an empty hub step by step, and the order counts: groups, rooms and devices come before the
 * members, whose making is handed the hub, and the history comes last.
 */
function flat(now: number): Hub {
  const hub = emptyHub(FLAT.serial, FLAT.name, '00F1A-70186-42097-53180', 'WHITE');
  hub.record.groupsEnabled = true;
  hub.groups = byId([group(INDOORS, 'Indoors', 'living-room'), group(TERRACE, 'Terrace', 'terrace')]);
  // The picture's name comes from the room's: 'Living room' becomes 'living-room'. `replace` with
  // a string changes just the first space, so a name of three words would keep its second one.
  const rooms = Object.entries(ROOMS).map(([place, roomName]): Room => ({
    id: roomId(place as Place),
    roomName,
    imageUrls: drawing(roomName.toLowerCase().replace(' ', '-')),
  }));
  hub.rooms = byId(rooms);
  hub.devices = byId(devicesOfFlat());
  // These accounts serve only to make the members, hence the empty phone; the ones with numbers
  // are in the state's `accounts`. The ids agree, because both come from the uid. Kari and Even
  // are not members: she is invited, and he has asked for access.
  hub.users = byId([newMember(account(ANNA, ''), 'MASTER', hub), jonas(hub), newMember(NORA, 'PRO', hub)]);
  hub.monitoring = { [NORA.id]: { companyName: 'North Alarm' } };
  hub.invites = [KARI.email];
  // Must be set before the history is made, which reads `proName` from it and would fail on null.
  hub.accessRequest = { requestId: 1, proName: 'Even Dahl', proEmail: EVEN.login, accessTimeHours: 8 };
  // Two opposite cases: an enabled code for one group without a duress password, and a disabled
  // one for both groups with night mode and a duress password.
  hub.accessCodes = byId([
    {
      id: 'C0DE0301',
      index: 301,
      name: 'Maria (cleaning)',
      enabled: true,
      armingPermissions: [],
      groupsPermissions: rights(INDOORS),
      password: '4711',
      duressPassword: null,
    },
    {
      id: 'C0DE0302',
      index: 302,
      name: 'Neighbour',
      enabled: false,
      armingPermissions: ['NIGHT_MODE'],
      groupsPermissions: rights(INDOORS, TERRACE),
      password: '8024',
      duressPassword: '8025',
    },
  ]);
  // A card of an existing user carries no permissions of its own, so both fields are null. The
  // guests' card has no user and therefore lists its permissions itself.
  const owned = (userId: string) => ({ userBindingType: 'EXISTING_USER', userId, generalPermissions: null, groupsPermissions: null });
  hub.cards = byId([
    { id: 'CA4D0001', name: "Anna's card", color: 'WHITE', cardType: 'CARD', enabled: true, userBinding: owned(ANNA.uid) },
    { id: 'CA4D0002', name: "Jonas's tag", color: 'BLACK', cardType: 'TAG', enabled: true, userBinding: owned(JONAS.uid) },
    {
      id: 'CA4D0003',
      name: 'Guests',
      color: 'BLACK',
      cardType: 'TAG',
      enabled: false,
      userBinding: { userBindingType: 'GUEST_USER', userId: null, generalPermissions: ['ARM_DISARM'], groupsPermissions: rights(INDOORS) },
    },
  ]);
  // Last, because it looks up devices by name and reads the access request.
  hub.logs = historyOfFlat(hub, now);
  return hub;
}

/**
 * Of two records with the same id, the later one wins silently.
 */
const byId = <T extends { id: string }>(records: T[]): Record<string, T> => Object.fromEntries(records.map(record => [record.id, record]));

/** On each group of the flat: all rights on the ones given, none on the others. */
const rights = (...groupIds: string[]) =>
  [INDOORS, TERRACE].map(groupId => ({ groupId, groupPermissions: groupIds.includes(groupId) ? ['ARM', 'DISARM'] : [] }));

/** He may take photos in the living room while it is armed. */
const jonas = (hub: Hub): Member => ({
  ...newMember(account(JONAS, ''), 'USER', hub),
  photoOnDemandPermissions: [
    { active: true, availabilityCondition: 'AVAILABLE_IF_DEVICE_ARMED', targetDeviceId: '30A1C005', targetObjectType: 'MOTION_CAM_PHOD' },
  ],
});

/**
 * The order of the list decides the ids. Jonas's photo permission names '30A1C005', the fifth
 * device, which is the living room camera; a device put in before it would turn that permission to
 * another one.
 */
function devicesOfFlat(): Device[] {
  // Starts anew with each call, so the ids are the same in each state. Two digits are enough for
  // 99 devices; the 21 here end at '30A1C021'.
  let count = 0;
  // `undefined` as battery leaves the field out altogether, as for devices on mains. `fields` is
  // spread last and so wins over what is set before it.
  const device = (deviceType: string, deviceName: string, place: Place, battery: number | undefined, fields: Partial<Device> = {}): Device =>
    newDevice({
      id: `30A1C0${String(++count).padStart(2, '0')}`,
      deviceType,
      deviceName,
      roomId: roomId(place),
      groupId: place === 'terrace' ? TERRACE : INDOORS,
      ...(battery !== undefined && { batteryChargeLevelPercentage: battery }),
      ...fields,
    });
  // The history finds its devices by these names, so renaming 'Coffee machine' or 'Terrace camera'
  // here means renaming it there too. The washing machine's `assignedExtender` is the range
  // extender's `cmsDeviceIndex`, 21; the two must change together.
  return [
    device('DoorProtectPlus', 'Front door', 'hall', 92, { temperature: 20.5, alarmDelaySeconds: 30, armDelaySeconds: 30, nightModeArm: true }),
    device('MotionProtect', 'Hall motion', 'hall', 88, { temperature: 20.8, alarmDelaySeconds: 30 }),
    device('KeypadPlus', 'Keypad by the door', 'hall', 79, { temperature: 20.6 }),
    device('HomeSiren', 'Indoor siren', 'hall', 95, { temperature: 20.7 }),
    device('MotionCamPhod', 'Living room camera', 'living', 84, { temperature: 21.9 }),
    device('DoorProtect', 'Balcony door', 'living', 71, { temperature: 21.2, nightModeArm: true }),
    device('Socket', 'Floor lamp', 'living', undefined, {
      temperature: 27,
      switchState: ['SWITCHED_ON'],
      currentMilliAmpers: 100,
      powerConsumedWattsPerHour: 14_200,
    }),
    device('LightDimmer', 'Ceiling light', 'living', undefined, { switchState: ['SWITCHED_ON'] }),
    device('RangeExtender', 'Range extender', 'living', 100, { cmsDeviceIndex: 21 }),
    device('FireProtectPlus', 'Smoke alarm', 'kitchen', 90, { temperature: 22.4 }),
    device('LeaksProtect', 'Under the dishwasher', 'kitchen', 64, { temperature: 21.5, signalLevel: 'NORMAL' }),
    device('Socket', 'Coffee machine', 'kitchen', undefined, { temperature: 23, powerConsumedWattsPerHour: 31_700 }),
    device('Relay', 'Extractor fan', 'kitchen', undefined, { temperature: 25 }),
    device('DoorProtect', 'Bedroom window', 'bedroom', 18, { temperature: 18.4, issuesCount: 1, nightModeArm: true }),
    device('GlassProtect', 'Bedroom glass', 'bedroom', 86, { temperature: 18.6, nightModeArm: true }),
    device('Button', 'Panic button', 'bedroom', 93, { color: 'BLACK' }),
    device('LeaksProtect', 'Washing machine', 'bathroom', 81, { temperature: 23.1, signalLevel: 'WEAK', assignedExtender: 21 }),
    device('DoorProtect', 'Bathroom window', 'bathroom', 100, { temperature: undefined, online: false, signalLevel: 'NO_SIGNAL', state: 'WAIT_REGISTRATION' }),
    device('MotionCamOutdoorPhod', 'Terrace camera', 'terrace', 77, { temperature: 9.5, signalLevel: 'NORMAL' }),
    device('DualCurtainOutdoor', 'Terrace curtain', 'terrace', 69, { temperature: 9.1, signalLevel: 'NORMAL' }),
    device('StreetSiren', 'Outdoor siren', 'terrace', 89, { temperature: 8.8 }),
  ];
}
