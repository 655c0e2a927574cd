/** The demo home: who lives there, and which alarm systems they have. Each cloud fills in its own part of it. */

/** Of every product and vendor account. */
export const PASSWORD = 'Demo1234';
/** Of every panel. */
export const USER_CODE = '1234';
/** Of every Crow panel. */
export const REMOTE_PASSWORD = '123456';

export interface Person {
  uid: string;
  email: string;
  firstname: string;
  lastname: string;
  /** Shown at start-up. */
  about: string;
}

export const ANNA: Person = { uid: 'anna', email: 'anna@example.com', firstname: 'Anna', lastname: 'Berg', about: 'owner of all systems' };
export const JONAS: Person = {
  uid: 'jonas',
  email: 'jonas@example.com',
  firstname: 'Jonas',
  lastname: 'Berg',
  about: 'member of Home and Flat; has a hub that is not registered yet',
};
export const KARI: Person = {
  uid: 'kari',
  email: 'kari@example.com',
  firstname: 'Kari',
  lastname: 'Lund',
  about: 'no system yet; invited to Cabin, Home and Flat',
};
export const OLAV: Person = { uid: 'olav', email: 'olav@example.com', firstname: 'Olav', lastname: 'Moe', about: 'user of the older app, not yet taken over' };
export const SIGRID: Person = {
  uid: 'sigrid',
  email: 'sigrid@example.com',
  firstname: 'Sigrid',
  lastname: 'Dahl',
  about: "user of the older app with three panels, one of which is Anna's by now",
};
export const PEOPLE = [ANNA, JONAS, KARI, OLAV, SIGRID];

type Vendor = 'crow' | 'tyco' | 'ajax';

export interface System {
  /** Of its record in the back office. */
  id: string;
  vendor: Vendor;
  name: string;
  /** Crow: the panel's MAC without colons; PowerManage: the panel's serial; hub: the hub's id. */
  serial: string;
  owner: Person;
  members: readonly Person[];
  contractState: string;
  /** PowerManage only. */
  server?: { host: string; versions: readonly string[] };
}

const system = (system: Pick<System, 'id' | 'vendor' | 'name' | 'serial'> & Partial<System>): System => ({
  owner: ANNA,
  members: [],
  contractState: 'Accepted',
  ...system,
});

export const HOME = system({ id: 'home', vendor: 'crow', name: 'Home', serial: '001D94061A01', members: [JONAS] });
/** A name that breaks careless code. */
export const LAKE_HOUSE = system({ id: 'lake-house', vendor: 'crow', name: 'Lake-house (old) 50% #2/B', serial: '001D94061A02' });
export const OLD_SHOP = system({ id: 'old-shop', vendor: 'crow', name: 'Old shop', serial: '001D94061A03', contractState: 'Terminated' });
export const CABIN = system({
  id: 'cabin',
  vendor: 'tyco',
  name: 'Cabin',
  serial: 'C4B1N0',
  server: { host: 'pm9.example.com', versions: ['3.0', '4.0', '8.0', '9.0'] },
});
export const HARBOUR = system({
  id: 'harbour',
  vendor: 'tyco',
  name: 'Harbour',
  serial: 'A4B0A2',
  server: { host: 'pm8.example.com', versions: ['4.0', '8.0'] },
});
export const WORKSHOP = system({
  id: 'workshop',
  vendor: 'tyco',
  name: 'Workshop',
  serial: '30C5F0',
  server: { host: 'pm4.example.com', versions: ['3.0', '4.0'] },
});
export const FLAT = system({ id: 'flat', vendor: 'ajax', name: 'Flat', serial: '00F1A701', members: [JONAS] });
export const SYSTEMS = [HOME, LAKE_HOUSE, OLD_SHOP, CABIN, HARBOUR, WORKSHOP, FLAT];

/** A Crow panel that belongs to nobody: anyone may add it. */
export const UNOWNED_PANEL = { name: 'Boathouse', serial: '001D94061A09' };
/** Jonas's hub stands in the back office, but isn't registered with the hub's cloud yet. A hub's key begins with its id. */
export const UNREGISTERED_HUB = { id: 'studio', name: 'Studio', serial: '00F1A702', key: '00F1A-70213-57924-68013' };

/** A panel's MAC in pairs: 00:1D:94:06:1A:01 */
export const withColons = (mac: string): string => mac.match(/../g)!.join(':');
