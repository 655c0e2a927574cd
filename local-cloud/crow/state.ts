import type { Clock } from '../clock.ts';

export type Timer = Pick<Clock, 'now' | 'iso' | 'after'>;

/** What the Crow cloud knows. Records stand under their ids, with the names that its replies have. */
export interface CrowState {
  /** Under the e-mail address, in lower case. */
  accounts: Record<string, Account>;
  /** Under the MAC without colons. */
  panels: Record<string, Panel>;
  /** Which account may use which panel, and with which credentials. */
  panel_users: Record<string, Binding>;
}

export interface Account {
  email: string;
  first_name: string;
  last_name: string;
  password: string;
  /** Empty it to make the account's sessions end. */
  tokens: string[];
  /** Of the last mail about a forgotten password. */
  reset_token?: string;
}

export interface Binding {
  account: string;
  mac: string;
  /** The account's own name for the panel. */
  name: string;
  /** Id of the panel's user as whom the account acts. */
  user: number;
  user_code: string;
  remote_access_password: string;
}

export interface Panel {
  state: 'ONLINE' | 'OFFLINE';
  version: string;
  latitude: number;
  longitude: number;
  remote_access_password: string;
  maintenance_until: string | null;
  areas: Record<string, Area>;
  zones: Record<string, Zone>;
  outputs: Record<string, Output>;
  keypads: Record<string, Keypad>;
  users: Record<string, PanelUser>;
  recipients: Record<string, Recipient>;
  /** Emergency numbers, an empty text for an empty slot. */
  phone: string[];
  troubles: Record<string, boolean>;
  modules: Record<'ethernet' | 'wifi' | 'gsm', Record<string, unknown>>;
  /** Under the id of the zone that measures. */
  climate: Record<string, Climate>;
  pictures: Record<string, Picture>;
  events: Record<string, CrowEvent>;
}

export interface Area {
  name: string;
  state: string;
  /** Seconds, like `stay_exit_delay`. */
  exit_delay: number;
  stay_exit_delay: number;
  panic_alarm: boolean;
  zone24H_alarm: boolean;
}

export interface Device {
  name: string;
  type: number;
  state: boolean;
  tamper_alarm: boolean;
  battery_low: boolean;
  supervision_alarm: boolean;
  /** Percent. */
  rssi?: number;
  /** Degrees Celsius. */
  temperature?: number;
}

export interface Zone extends Device {
  bypass: boolean;
  /** Absent when the zone belongs to no area. */
  areas?: number[];
  battery: number;
  dect_id: { unit_type: number; ipud: number };
  device_config: { camera: 0 | 1 };
}

export interface Output extends Device {
  online?: boolean;
}

export interface Keypad extends Device {
  active: boolean;
}

export interface PanelUser {
  name: string;
  user_code: string;
  pendant_id?: string;
  pendant_allow?: boolean;
  pendant_battery_low?: boolean;
  phone_number?: string;
  remote: boolean;
  arm: boolean;
  stay: boolean;
  disarm: boolean;
  disarm_stay: boolean;
  can_edit_himself: boolean;
  can_edit_all_users: boolean;
  areas: number[];
}

export interface Recipient {
  /** E-mail address. */
  key: string;
  notifications_filter: Record<string, boolean>;
  receive_pictures: boolean;
}

/** Temperature and humidity in hundredths, pressure in hPa. */
export interface Readings {
  temperature?: number;
  humidity?: number;
  air_pressure?: number;
  gas_value?: number;
}

export interface Climate extends Readings {
  /** What its history moves around, and how strongly. */
  usual: Readings & { swing: number };
}

export interface Picture {
  zone: number;
  /** 0: on request; otherwise taken in an alarm. */
  type: number;
  created: string;
}

export interface CrowEvent {
  cid: number;
  text: string;
  created: string;
}

/** `arm in progress` counts as armed. */
export function armingOf(state: string): 'disarmed' | 'stay' | 'armed' {
  return state.includes('disarm') ? 'disarmed' : state.includes('stay') ? 'stay' : 'armed';
}

/** What the numbers of zone and output types stand for. */
export const TYPES = {
  motion: 49,
  magnet: 50,
  glassBreak: 54,
  outdoorCamera: 55,
  flood: 56,
  doorContact: 57,
  climate: 58,
  airQuality: 61,
  outsideTemperature: 65,
  smoke: 68,
  siren: 70,
  camera: 83,
  socket: 87,
  relay: 89,
  keypad: 153,
  lock: 161,
} as const;

/** They raise an alarm whether or not their area is armed. */
export const ALWAYS_ACTIVE: readonly number[] = [TYPES.flood, TYPES.smoke];
/** They guard the shell of the house, so they count while people are at home. */
export const SHELL: readonly number[] = [TYPES.magnet, TYPES.doorContact, TYPES.glassBreak];
