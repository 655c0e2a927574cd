// The product's records of the demo home. Keys are `collection/id`.
import { createHash } from 'node:crypto';
import { catalogueOfHomes } from '../automation/catalogue.ts';
import type { Data } from '../backend/values.ts';
import type { Clock } from '../clock.ts';
import { recordsOfCameras } from './cameras.ts';
import {
  ANNA,
  CABIN,
  FLAT,
  HARBOUR,
  HOME,
  SIGRID,
  JONAS,
  KARI,
  OLAV,
  PASSWORD,
  REMOTE_PASSWORD,
  SYSTEMS,
  UNREGISTERED_HUB,
  USER_CODE,
  withColons,
  type Person,
  type System,
} from './home.ts';
import { helpOfHome } from './help.ts';
import { messagesOfHome } from './messages.ts';
import { NEXA_ACCOUNT_OF_FLAT } from './nexa.ts';
import { CABIN_INVITATION, SIGRIDS_PANELS, OLAVS_PANEL } from './powermanage.ts';
import { encrypted } from './secrets.ts';
import { zwaveOfHome } from './zwave.ts';

const CREATED = '2026-01-01T08:00:00.000Z';
const DISTRIBUTOR = { id: 'north', name: 'North Alarm' };
const OTHER_DISTRIBUTOR = { id: 'south', name: 'South Alarm' };
const OSLO = { latitude: 59.91, longitude: 10.75 };

/** Registered by its owner when he joins it. */
const STUDIO: System = { ...UNREGISTERED_HUB, vendor: 'ajax', owner: JONAS, members: [], contractState: 'Accepted' };

interface Invitation {
  person: Person;
  system: System;
  pin: string;
  /** PowerManage only: the place on the panel that is kept free. */
  slot?: { slotId: number; userCode: string };
}

/** The QR code of each holds "invitation-" and the system's id. */
const INVITATIONS: readonly Invitation[] = [
  { person: KARI, system: HOME, pin: '100001' },
  { person: KARI, system: CABIN, pin: '100002', slot: CABIN_INVITATION },
  { person: KARI, system: FLAT, pin: '100003' },
  { person: JONAS, system: STUDIO, pin: '100004' },
];

export function documentsOfHome(clock: Clock): Record<string, Data> {
  const expired = new Date(clock.now() + 7 * 24 * 3600_000).toISOString();
  return {
    ...Object.fromEntries([ANNA, JONAS, KARI].map(person => [`Authentications_v2/${person.uid}`, accountRecord(person)])),
    ...Object.fromEntries([...SYSTEMS, STUDIO].map(system => [`Systems/${system.id}`, systemRecord(system)])),
    ...Object.fromEntries(INVITATIONS.map(invitation => [`Invitations/${invitation.system.id}`, invitationRecord(invitation, expired)])),
    'Customers/anna': { id: 'anna', cEmail: ANNA.email, name: `${ANNA.firstname} ${ANNA.lastname}`, created: CREATED, lastUpdated: CREATED },
    'Distributors/north': { ...DISTRIBUTOR, ipmp: { address: OLAVS_PANEL.host } },
    ...helpOfHome(clock),
    ...recordsOfCameras(clock),
    'Distributors/south': { ...OTHER_DISTRIBUTOR, ipmp: { address: SIGRIDS_PANELS[1].host } },
    'Norvane1Users/olav': olderAccount(OLAV, [{ ...olderSystem(OLAVS_PANEL), userCode: USER_CODE }]),
    'Norvane1Users/sigrid': olderAccount(SIGRID, [
      olderSystem(SIGRIDS_PANELS[0]),
      { ...olderSystem(HARBOUR), userCode: USER_CODE },
      { ...olderSystem(SIGRIDS_PANELS[1]), distributor: OTHER_DISTRIBUTOR.name, userCode: USER_CODE },
    ]),
    ...messagesOfHome(clock),
    ...zwaveOfHome(clock),
    ...catalogueOfHomes(),
    ...rulesOfHome(),
  };
}

/** Jonas lets the garden light up when the front door opens. */
const rulesOfHome = (): Record<string, Data> => ({
  [`AutomationRules/${HOME.serial}`]: {},
  [`AutomationRules/${HOME.serial}/Users/${JONAS.uid}`]: {},
  [`AutomationRules/${HOME.serial}/Users/${JONAS.uid}/Rules/welcome`]: {
    type: 'automation',
    disabled: false,
    trigger: { type: 'CROW', id: 'CONTACT_OPEN', deviceId: 1, name: { action: 'ZONE_STATE', device: 'Front door', state: 'OPEN' } },
    conditions: { all: [] },
    event: {
      type: 'automation',
      params: { actions: [{ type: 'CROW', function: 'SWITCH_ON', deviceId: 1, deviceName: 'Garden lights', channelId: null }] },
    },
  },
});

const accountRecord = (person: Person): Data => ({
  uid: person.uid,
  active: true,
  email: person.email,
  provider: person === JONAS ? ['password', 'google.com'] : ['password'],
  firstname: person.firstname,
  lastname: person.lastname,
  firebasePassword: encrypted(PASSWORD),
  // Kari has a Crow account, too, but the app doesn't know its password.
  ...(person === KARI
    ? { crowPassword: '', tycoPassword: '', ajaxPassword: '' }
    : { crowPassword: encrypted(PASSWORD), tycoPassword: encrypted(PASSWORD), ajaxPassword: createHash('sha256').update(PASSWORD).digest('hex') }),
});

const prefixes = (text: string): string[] => Array.from(text.toLowerCase(), (_, index) => text.toLowerCase().slice(0, index + 1));

const crowRights = { remote: true, arm: true, stay: true, disarm: true, disarmStay: true, areas: [0, 1], changeOwn: true };

const member = ({ vendor, name, owner }: System, person: Person, slot: number): Data => ({
  email: person.email,
  emailStatus: 'Active',
  owner: person === owner,
  id: person.uid,
  firstname: person.firstname,
  lastname: person.lastname,
  panelName: name,
  ...(vendor === 'ajax' ? { ajaxUID: person.uid } : { userCode: USER_CODE }),
  ...(vendor === 'tyco' && { userSlot: slot, partitions: [0, 1, 2] }),
  ...(vendor === 'crow' && { ...crowRights, crowId: slot + 1, userName: person.firstname, changeAll: person === owner }),
});

/** Has no name and no panel name yet: these come with the joining. */
const invited = ({ vendor, owner }: System, { person, slot }: Invitation): Data => ({
  email: person.email,
  emailStatus: 'Pending',
  owner: person === owner,
  ...(vendor === 'ajax' && { ajaxUID: '' }),
  ...(vendor === 'tyco' && { userCode: slot?.userCode, userSlot: slot?.slotId, partitions: [0] }),
  ...(vendor === 'crow' && { ...crowRights, crowId: 3, userName: person.firstname, userCode: '2345', areas: [0], changeAll: false }),
});

function systemRecord(system: System): Data {
  const { id, vendor, serial, owner, contractState, server } = system;
  const vendorName = vendor.toUpperCase();
  const invitations = INVITATIONS.filter(invitation => invitation.system === system);
  const joined = [owner, ...system.members].filter(person => !invitations.some(invitation => invitation.person === person));
  return {
    id,
    serialNumber: serial,
    serialNumberSearchField: prefixes(serial),
    mac: vendor === 'crow' ? withColons(serial) : serial,
    contractState,
    parentId: DISTRIBUTOR.id,
    parentType: 'distributor',
    oIds: [DISTRIBUTOR.id, '', '', owner === ANNA ? 'anna' : ''],
    dName: DISTRIBUTOR.name,
    iName: '',
    eName: '',
    cName: `${owner.firstname} ${owner.lastname}`,
    cUserEmail: owner.email,
    cUserCode: USER_CODE,
    cUserName: '',
    users: [...joined.map((person, slot) => member(system, person, slot)), ...invitations.map(invitation => invited(system, invitation))],
    activeUsers: joined.map(({ email }) => email),
    installerCode: '',
    remoteAccessPw: vendor === 'crow' ? REMOTE_PASSWORD : '',
    vendorName,
    vendorNameText: prefixes(vendorName),
    panelPassword: system === CABIN ? 'Panel-4711' : null,
    panelSSID: system === CABIN ? 'PM-C4B1N0' : null,
    serverUrl: server?.host ?? '',
    serverVersions: server?.versions ?? [],
    location: OSLO,
    demo: true,
    created: CREATED,
    lastUpdated: CREATED,
    nexa: system === FLAT ? { email: NEXA_ACCOUNT_OF_FLAT, password: encrypted(PASSWORD) } : null,
  };
}

const invitationRecord = ({ person, system, pin, slot }: Invitation, expired: string): Data => ({
  email: person.email,
  pin,
  token: `invitation-${system.id}`,
  expired,
  panelId: system.id,
  vendor: system.vendor,
  serialNumber: system.serial,
  ...(slot && { tycoPanelId: system.serial, slotId: slot.slotId }),
});

/** Of the older app, whose users are taken over one by one. */
const olderAccount = ({ email, firstname, lastname }: Person, systems: (Data & { panelId: string })[]): Data => ({
  email,
  firstName: firstname,
  lastName: lastname,
  phone: '+4791234567',
  accountNumber: '4711',
  address: { zipcode: '0155', country: 'Norway', city: 'Oslo', street: 'Storgata 1' },
  panelIds: systems.map(({ panelId }) => panelId),
  systems,
});

const olderSystem = ({ serial, name }: { serial: string; name: string }): Data & { panelId: string } => ({
  panelId: serial,
  panelName: name,
  distributor: DISTRIBUTOR.name,
  location: OSLO,
});
