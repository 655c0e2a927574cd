/** What the hub cloud knows. Records are kept under their ids. */
export interface HubState {
  accounts: Record<string, Account>;
  /** By session token. */
  sessions: Record<string, Session>;
  /** By refresh token. Each renews its session once. */
  refreshTokens: Record<string, { userId: string; sessionToken: string }>;
  hubs: Record<string, Hub>;
  /** Devices that are switched on and wait for a hub, by the first eight characters of their code. */
  newDevices: Record<string, { deviceType: string; color: string }>;
  /** Pictures that people uploaded, in base64. */
  pictures: Record<string, { type: string; data: string }>;
  settings: { requestsPerMinute: number; sessionMinutes: number; searchSeconds: number };
  /** Requests of the running minute, by account. */
  requests: { minute: number; count: Record<string, number> };
}

export interface Account {
  id: string;
  /** An e-mail address. */
  login: string;
  phone: string;
  /** SHA-256 as lower-case hex. */
  passwordHash: string;
  firstName: string;
  lastName: string;
  role: 'USER' | 'PRO';
  confirmed: boolean;
  /** Sent, and not yet returned. */
  codes?: { phone: string; email: string; newPhone?: string };
  resetCodes?: { phone: string; email: string };
}

export interface Session {
  userId: string;
  /** In milliseconds since 1970. */
  expires: number;
  /** The newest log entry when the first page was read: further pages go on from there, whatever happens meanwhile. */
  logFrom?: number;
}

export interface Hub {
  /** Registers the hub as long as it has no user. */
  key: string;
  /** Without the arming state, which follows from `armed`, `nightMode` and the groups. */
  record: HubRecord;
  armed: boolean;
  nightMode: boolean;
  groups: Record<string, Group>;
  rooms: Record<string, Room>;
  devices: Record<string, Device>;
  users: Record<string, Member>;
  /** E-mail addresses. */
  invites: string[];
  /** Security companies that watch the hub, by their installer's id. */
  monitoring: Record<string, { companyName: string }>;
  accessRequest: AccessRequest | null;
  accessCodes: Record<string, AccessCode>;
  cards: Record<string, Card>;
  cardOperation: CardOperation | null;
  /** The next card that somebody brings to a keypad has no room left. */
  cardIsFull: boolean;
  /** The person at the keypad doesn't get any further until this is gone. */
  cardWaitsAt: 'SELECT_KEYPAD' | 'PUT_CARD_TO_KEYPAD' | null;
  /** Oldest first, under ascending numbers. */
  logs: Record<string, LogEntry>;
}

export interface HubRecord extends Record<string, unknown> {
  id: string;
  name: string;
  groupsEnabled: boolean;
  activeChannels: string[];
  photoOnDemandDetails: { enabledOnDemandPhotoFeatures: string[] };
}

export interface Group {
  id: string;
  groupName: string;
  state: 'ARMED' | 'DISARMED';
  bulkArmInvolved: boolean;
  bulkDisarmInvolved: boolean;
  imageUrls: Images | null;
}

export interface Room {
  id: string;
  roomName: string;
  imageUrls: Images | null;
}

export interface Images {
  big: string;
}

/** A free record: the fields depend on the type, and whatever an app writes is kept. */
export interface Device extends Record<string, unknown> {
  id: string;
  deviceName: string;
  deviceType: string;
  color: string;
  roomId: string;
  /** Missing, like null: in none. The remote control can't write null. */
  groupId?: string | null;
  online?: boolean;
  state?: string;
  switchState?: string[];
  nightModeArm?: boolean;
  alwaysActive?: boolean;
}

/** A person on a hub. */
export interface Member {
  id: string;
  firstName: string;
  lastName: string;
  hubBindingRole: 'MASTER' | 'USER' | 'PRO';
  permissions: string[];
  groupsPermissions: { groupId: string; groupPermissions: string[] }[];
  photoOnDemandPermissions: PhotoPermission[];
  notificationSettings: Record<string, string[]>;
  imageUrls: Images | null;
}

export interface PhotoPermission {
  active: boolean;
  availabilityCondition: 'ALWAYS_AVAILABLE' | 'AVAILABLE_IF_DEVICE_ARMED';
  targetDeviceId: string;
  targetObjectType: string;
}

interface AccessRequest {
  requestId: number;
  proName: string;
  proEmail: string;
  /** 0 asks for permanent access. */
  accessTimeHours: number;
}

export interface AccessCode extends Record<string, unknown> {
  id: string;
  index: number;
  name: string;
  enabled: boolean;
  /** Never read back. */
  password: string;
  duressPassword: string | null;
}

export interface Card extends Record<string, unknown> {
  id: string;
  name: string;
  color: string;
  cardType: string;
  enabled: boolean;
}

/** It moves on each time somebody asks for its status, as if the person at the keypad did the next step. */
export interface CardOperation {
  token: string;
  kind: 'ADD' | 'REMOVE' | 'FORMAT';
  card: Card;
  asked: number;
}

export interface LogEntry {
  timestamp: number;
  eventCode: string;
  eventType: 'ALARM' | 'COMMON' | 'LIFECYCLE' | 'MALFUNCTION' | 'FUNCTION_RECOVERED' | 'SECURITY';
  sourceObjectName: string;
  sourceObjectType: string;
  sourceObjectId: string;
  sourceRoomName: string;
  additionalData?: { additionalDataType: 'PHOTOS_RESOURCE_DESCRIPTION'; orderedResourceLinks: { status: 'IN_PROGRESS' | 'READY'; url?: string }[] };
}
