/** What the PowerManage servers know. Plain data, so that a test can show and change it. */
export interface State {
  /** By host name. */
  servers: Record<string, Server>;
  /** By serial. */
  panels: Record<string, Panel>;
}

export interface Server {
  versions: readonly string[];
  /** Interactive users by e-mail address. */
  accounts: Record<string, Account>;
  /** Whose each user token is. */
  userTokens: Record<string, string>;
  sessions: Record<string, Session>;
}

export interface Account {
  email: string;
  status: 'registered' | 'verified' | 'suspended';
  password: string;
  /** The access code mailed last; '' when it has been used. */
  accessCode: string;
  /** The person's own names for panels, by serial. */
  names: Record<string, string>;
  failures: Failures;
}

/** Wrong passwords or codes in a row. */
export interface Failures {
  count: number;
  /** Milliseconds. */
  blockedUntil: number;
}

/** A panel opened with a user code. */
interface Session {
  panel: string;
  slot: number;
  /** `null` where the server asks for no sign-in. */
  email: string | null;
}

export interface Panel {
  serial: string;
  host: string;
  model: string;
  connected: boolean;
  /** `force_arm` arms with an open window; `manual_bypass` wants it bypassed first. */
  bypassMode: 'force_arm' | 'manual_bypass';
  sirenOn: boolean;
  /** The id -1 stands for a panel without partitions. */
  partitions: Record<string, Partition>;
  slots: Record<string, Slot>;
  devices: Record<string, Device>;
  /** Oldest first. */
  events: PanelEvent[];
  alarms: Record<string, Alarm>;
  outputs: Record<string, Output>;
  /** When each camera, by its zone, recorded its latest clip, in milliseconds; 0 without one. */
  cameras: Record<string, number>;
  failures: Failures;
}

export interface Partition {
  id: number;
  name: string;
  state: 'DISARM' | 'AWAY' | 'HOME' | 'EXITDELAY_AWAY' | 'EXITDELAY_HOME';
  /** Seconds. */
  exitDelay: number;
  /** When the running exit delay began, in milliseconds. */
  leavingSince?: number;
}

/** A place for a user on the panel. */
export interface Slot {
  userCode: string;
  name: string;
  /** The interactive user that it is linked to. */
  email: string | null;
  /** Counted from 0. */
  partitions: number[];
  /** Which events are mailed: one bit for each kind. */
  mailMode: number;
}

export interface Device {
  id: number;
  device_number: number;
  name: string;
  device_type: string;
  subtype: string;
  zone_type?: string;
  partitions?: number[];
  warnings: { type: string; severity: 'ALARM' | 'TROUBLE' | 'NORMAL' }[];
  renamable: boolean;
  traits: {
    bypass?: { enabled: boolean };
    owner?: { id: number };
    location?: { name: string };
    meteo_info?: { temperature: { value: number } };
  };
  /** A window or door stands open. */
  open?: boolean;
}

export interface PanelEvent {
  event: number;
  kind: string;
  /** Milliseconds. */
  at: number;
  partitions: number[];
  /** Who or what caused it. */
  appointment: string;
  zone?: number;
  /** Zones of the cameras that recorded it. */
  clips?: number[];
}

export interface Alarm {
  /** `null` when no event belongs to it any more. */
  event: number | null;
  /** Milliseconds. */
  at: number;
  /** Of the device that raised it. */
  device: number;
  type: string;
}

export interface Output {
  id: number;
  name: string;
  location: string;
  class: string;
  state: 'On' | 'Off';
}
