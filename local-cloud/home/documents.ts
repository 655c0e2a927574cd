// The product's records of the demo home. Keys are `collection/id`.
import { createHash } from 'node:crypto';
import type { Data } from '../backend/documents.ts';
import type { Clock } from '../clock.ts';
import { ANNA, JONAS, KARI, PASSWORD, SYSTEMS, USER_CODE, REMOTE_PASSWORD, withColons, type Person, type System } from './home.ts';
import { encrypted } from './secrets.ts';

const CREATED = '2026-01-01T08:00:00.000Z';

export function documentsOfHome(_clock: Clock): Record<string, Data> {
  return {
    ...Object.fromEntries([ANNA, JONAS, KARI].map(person => [`Authentications_v2/${person.uid}`, accountRecord(person)])),
    ...Object.fromEntries(SYSTEMS.map(system => [`Systems/${system.id}`, systemRecord(system)])),
    'Customers/anna': { id: 'anna', cEmail: ANNA.email, cName: `${ANNA.firstname} ${ANNA.lastname}`, created: CREATED, lastUpdated: CREATED },
  };
}

const accountRecord = (person: Person): Data => ({
  uid: person.uid, active: true, email: person.email, provider: ['password'], firstname: person.firstname, lastname: person.lastname,
  firebasePassword: encrypted(PASSWORD),
  // Kari has a Crow account, too, but the app doesn't know its password.
  ...(person === KARI ? { crowPassword: '', tycoPassword: '', ajaxPassword: '' } : {
    crowPassword: encrypted(PASSWORD), tycoPassword: encrypted(PASSWORD), ajaxPassword: createHash('sha256').update(PASSWORD).digest('hex'),
  }),
});

const prefixes = (text: string): string[] => Array.from(text.toLowerCase(), (_, index) => text.toLowerCase().slice(0, index + 1));

function systemRecord(system: System): Data {
  const { id, vendor, name, serial, owner, members, contractState, server } = system;
  const vendorName = vendor.toUpperCase();
  const member = (person: Person, slot: number) => ({
    email: person.email, emailStatus: 'Active', owner: person === owner, id: person.uid, firstname: person.firstname, lastname: person.lastname, panelName: name,
    ...(vendor === 'ajax' ? { ajaxUID: person.uid } : { userCode: USER_CODE }),
    ...(vendor === 'tyco' && { userSlot: slot, partitions: [0, 1, 2] }),
    ...(vendor === 'crow' && { crowId: slot + 1, userName: person.firstname, remote: true, arm: true, stay: true, disarm: true, disarmStay: true, areas: [0, 1], changeOwn: true, changeAll: person === owner }),
  });
  return {
    id, serialNumber: serial, serialNumberSearchField: prefixes(serial), mac: vendor === 'crow' ? withColons(serial) : serial, contractState,
    parentId: 'north', parentType: 'distributor', oIds: ['north', '', '', owner === ANNA ? 'anna' : ''], dName: 'North Alarm', iName: '', eName: '',
    cName: `${owner.firstname} ${owner.lastname}`, cUserEmail: owner.email, cUserCode: USER_CODE, cUserName: '',
    users: [owner, ...members].map(member), activeUsers: [owner, ...members].map(({ email }) => email),
    installerCode: '', remoteAccessPw: vendor === 'crow' ? REMOTE_PASSWORD : '', vendorName, vendorNameText: prefixes(vendorName),
    panelPassword: null, panelSSID: null, serverUrl: server?.host ?? '', serverVersions: server?.versions ?? [],
    location: { latitude: 59.91, longitude: 10.75 }, demo: true, created: CREATED, lastUpdated: CREATED, nexa: null,
  };
}
