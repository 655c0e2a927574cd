// Records of the product's backend. Fields that other programs write may be missing; null means the same.

/** One document of `Authentications_v2` for each user; its id is the uid. The signed-in user's copy lies under `user`. */
export interface AccountRecord {
  uid: string;
  active: boolean;
  email: string;
  /** `LoginProvider` values. */
  provider: string[];
  firstname: string;
  lastname: string;
  /** Passwords are kept encrypted; empty: none is known. */
  firebasePassword: string;
  crowPassword: string;
  tycoPassword: string;
  /** SHA-256 digest, the form that the hub's cloud takes. */
  ajaxPassword: string;
  isNorvane1User?: boolean;
  lastUpdated?: string;
}

export const emptyAccount = (): AccountRecord => ({
  uid: '',
  active: false,
  email: '',
  provider: [],
  firstname: '',
  lastname: '',
  firebasePassword: '',
  crowPassword: '',
  tycoPassword: '',
  ajaxPassword: '',
});

/** How an account signs in, as the backend names it. */
export const LoginProvider = { PASSWORD: 'password', GOOGLE: 'google.com', APPLE: 'apple.com' } as const;
export type LoginProvider = (typeof LoginProvider)[keyof typeof LoginProvider];

export type EmailStatus = 'Pending' | 'Active' | 'Cancelled';

/** A member of a system. Which fields it has depends on the vendor and on who wrote it. */
export interface SystemUserEntry {
  email: string;
  emailStatus?: EmailStatus;
  owner?: boolean;
  /** Backend user id, since the member joined. */
  id?: string;
  firstname?: string;
  lastname?: string;
  /** The member's own name for the panel. */
  panelName?: string;
  userCode?: string;
  userName?: string;
  userPhone?: string;
  // Crow
  crowId?: string | number;
  pendantId?: string;
  phone?: string;
  remote?: boolean;
  disarm?: boolean;
  stay?: boolean;
  arm?: boolean;
  disarmStay?: boolean;
  /** Indexes 0 to 3 of areas 1 to 4. */
  areas?: number[];
  changeOwn?: boolean;
  changeAll?: boolean;
  // PowerManage; slot 0 is the master user's
  userSlot?: number | null;
  partitions?: number[];
  // Hub
  ajaxUID?: string;
}

/** One alarm system in the back office: a document of `Systems`. */
export interface SystemRecord {
  id: string;
  /** Upper case. */
  serialNumber: string;
  serialNumberSearchField?: string[];
  /** Crow: in pairs with colons; PowerManage: the serial. */
  mac?: string;
  /** Only an "Accepted" system may be opened. */
  contractState: string;
  parentId?: string;
  parentType?: string;
  /** Owning organisations; the fourth is the customer. */
  oIds?: string[];
  dName?: string;
  iName?: string;
  eName?: string;
  cName?: string;
  cUserEmail?: string;
  cUserCode?: string;
  cUserName?: string;
  users?: SystemUserEntry[];
  activeUsers?: string[];
  installerCode?: string;
  remoteAccessPw?: string;
  /** "CROW", "TYCO" or "AJAX". */
  vendorName?: string;
  vendorNameText?: string[];
  panelPassword?: string | null;
  panelSSID?: string | null;
  serverUrl?: string;
  serverVersions?: string[];
  location?: { latitude: number; longitude: number };
  demo?: boolean;
  created?: string;
  lastUpdated?: string;
  nexa?: NexaAccount | null;
}

/** A bridge account; the password is kept encrypted. */
export interface NexaAccount {
  email: string;
  password: string;
}

/** A document of `Invitations`. The app only reads them. */
export interface InvitationRecord {
  email: string;
  pin: string;
  token: string;
  /** ISO time; valid up to and including it. */
  expired: string;
  panelId: string;
  vendor: string;
  serialNumber: string;
  tycoPanelId?: string;
  slotId?: number;
}

/** What somebody wants to be told of a panel by push messages. */
export interface PanelPushSetting {
  /** Panel id. */
  mac: string;
  groups: string[];
}

export interface CameraPushSetting extends PanelPushSetting {
  deviceId: string;
}

/** Push tokens of all phones of one user, and what is sent to them: a document of `FCM_tokens`. */
export interface FcmTokenRecord {
  id?: string;
  email: string;
  tokens: string[];
  /** Ids of all panels of the user, and for each its name, "-" and the id. */
  panels?: string[];
  panelNames?: string[];
  /** One for each panel; those of panels that are gone stay. */
  notifications?: PanelPushSetting[];
  dahuaNotifications?: CameraPushSetting[];
  created?: string;
  lastUpdated?: string;
  [field: string]: unknown;
}

/** A customer of an alarm company: a document of `Customers`. */
export interface CustomerRecord {
  id: string;
  cEmail: string;
  [field: string]: unknown;
}

/** An alarm company that sells the systems: a document of `Distributors`. */
export interface DistributorRecord {
  id: string;
  name: string;
  /** Its PowerManage server. */
  ipmp?: { address?: string };
}

/** The cameras of one panel: a document of `DahuaDevices`. */
export interface DahuaDevicesRecord {
  id?: string;
  panel: string;
  devices: string[];
  created?: string;
  lastUpdated?: string;
}

/** A picture that an automation took: a document of `DahuaSnapshots`, with its file in the file storage. */
export interface DahuaSnapshot {
  id: string;
  panel: string;
  deviceId: string;
  channelId: string;
  channelName: string;
  downloadUrl: string;
  time: string;
}
