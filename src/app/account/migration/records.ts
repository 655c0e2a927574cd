import type { CustomerRecord, DistributorRecord, SystemRecord, SystemUserEntry } from '#core/records/records';

/** A panel in the older app. */
export interface OlderSystem {
  panelId: string;
  panelName?: string;
  userCode?: string;
  /** The distributor's name. */
  distributor?: string;
  location?: { latitude: number; longitude: number };
}

export const systemName = ({ panelId, panelName }: OlderSystem): string => (panelName ? `${panelName} (${panelId})` : panelId);

/** An account of the older app: a document of `Norvane1Users`. */
export interface OlderAccount {
  email: string;
  firstName?: string;
  lastName?: string;
  phone?: string;
  accountNumber?: string;
  address?: { zipcode?: string; country?: string; city?: string; street?: string };
  panelIds?: string[];
  systems?: OlderSystem[];
}

/** Who a panel goes to. */
export interface Owner {
  uid: string;
  older: OlderAccount;
}

/** The server that the panel is on, with its distributor. */
export interface Place {
  distributor: DistributorRecord;
  server: string;
  versions: string[];
}

const nameOf = ({ firstName, lastName }: OlderAccount): string => `${firstName ?? ''} ${lastName ?? ''}`;

export const customerOf = (older: OlderAccount, distributor: DistributorRecord) => ({
  name: nameOf(older),
  nameText: '',
  status: 'Enabled',
  contactMedium: [
    { mediumType: 'email', preferred: false, value: older.email },
    { mediumType: 'phone', preferred: false, value: older.phone ?? '' },
  ],
  emailText: '',
  cEmail: older.email,
  parentId: distributor.id,
  parentType: 'distributor',
  address: [
    {
      country: older.address?.country ?? '',
      city: older.address?.city ?? '',
      street1: older.address?.street ?? '',
      postCode: older.address?.zipcode ?? '',
    },
  ],
  accountNumber: older.accountNumber ?? '',
  accountNumberText: '',
  alarmSystems: 0,
  norvane1User: true,
});

/** The owner's entry, with the only code that the panel is to know. */
export const ownerEntry = ({ uid, older }: Owner, system: OlderSystem) =>
  ({
    id: uid,
    email: older.email,
    emailStatus: 'Active',
    firstname: older.firstName ?? '',
    lastname: older.lastName ?? '',
    userName: '',
    userCode: system.userCode ?? '',
    userPhone: older.phone ?? '',
    userSlot: 0,
    owner: true,
    panelName: system.panelName ?? '',
    partitions: [0, 1, 2],
  }) satisfies SystemUserEntry;

/** `beginnings` gives all beginnings of a text: the back office searches by them. */
export const systemOf = (
  owner: Owner,
  system: OlderSystem,
  { distributor, server, versions }: Place,
  customer: Pick<CustomerRecord, 'id'>,
  beginnings: (text: string) => string[],
) =>
  ({
    serialNumber: system.panelId.toUpperCase(),
    serialNumberSearchField: beginnings(system.panelId),
    mac: system.panelId,
    contractState: 'Accepted',
    parentId: distributor.id,
    parentType: 'distributor',
    oIds: [distributor.id, '', '', customer.id],
    dName: distributor.name,
    iName: '',
    eName: '',
    cName: nameOf(owner.older),
    cUserCode: system.userCode ?? '',
    cUserName: '',
    cUserEmail: owner.older.email,
    users: [ownerEntry(owner, system)],
    activeUsers: [owner.older.email],
    installerCode: '',
    remoteAccessPw: '',
    vendorName: 'TYCO',
    vendorNameText: beginnings('tyco'),
    panelPassword: null,
    panelSSID: null,
    serverUrl: server,
    serverVersions: versions,
    location: system.location ?? null,
    demo: false,
  }) satisfies Omit<SystemRecord, 'id' | 'location'> & { location: OlderSystem['location'] | null };

export const statisticsOf = ({ address, accountNumber }: OlderAccount, system: ReturnType<typeof systemOf>) => ({
  accountNumber: accountNumber ?? '',
  panelId: system.serialNumber,
  distributor: system.dName,
  distributorId: system.parentId,
  customer: system.cName,
  address: [address?.zipcode, address?.country, address?.city, address?.street].map(part => part ?? '').join(' '),
  vendor: system.vendorName,
  demo: false,
});
