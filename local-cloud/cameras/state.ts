import type { Clock } from '../clock.ts';
import { alarmsOfCameras, CAMERA_PASSWORD, CAMERAS, SHELF } from '../home/cameras.ts';

type Status = 'online' | 'offline' | 'sleep';

export interface Channel {
  channelId: string;
  channelName: string;
  status: Status;
  isOutside?: boolean;
  /** Records, and tells, when something moves. */
  looksForMotion?: boolean;
  plan?: { beginTime: string; endTime: string; period: string }[];
  cloud?: { strategyId: number; from: number; until: number };
}

export interface Camera {
  name: string;
  deviceModel: string;
  version: string;
  status: Status;
  ability: string;
  channels: Channel[];
  /** Who has it on the platform. All panels of this app share one customer's account there. */
  boundBy: 'app' | 'others' | null;
  /** The panels that may use it. */
  accounts: string[];
  password: string;
  safetyCode: string;
  /** Percentages, as texts. */
  batteries: { type: string; alkElec?: string; litElec?: string; electric?: string }[];
  wifi: string;
  zone: { areaIndex: number; timeZone: number; beginSunTime: string; endSunTime: string };
  /** Bytes; formatting goes on until then. */
  card: { total: number; used: number; formatsUntil?: number } | null;
  /** Of a new camera: how it gets into the home's network. */
  joins?: {
    /** Like the platform's word: "SoundWave", "SoftAP" or "LAN". */
    mode: string;
    isInNetwork?: boolean;
    /** Nobody has given it one yet. */
    needsPassword?: boolean;
    /** The platform can't add this kind. */
    isUnknown?: boolean;
  };
  /** A newer firmware, and when its installation began. */
  update?: { version: string; description: string; began?: number } | undefined;
}

export interface Alarm {
  deviceId: string;
  channelId: string;
  /** Unix seconds. */
  time: number;
  type: number;
}

export interface CamerasState {
  /** Whose each is: a panel's account, or the app's own. */
  tokens: Record<string, { openid: string | null }>;
  /** Account names, which are panel ids, with their open ids. */
  accounts: Record<string, string>;
  /** By serial number, in the platform's order. */
  devices: Record<string, Camera>;
  alarms: Alarm[];
  /** Pictures that cameras were asked for; each is there some seconds later. */
  snapshots: Record<string, { deviceId: string; channelId: string; at: number }>;
  /** Who sees live pictures now. */
  viewers: Record<string, { deviceId: string; channelId: string }>;
  /** The person's phone, in the simulated home. */
  phone: {
    /** "null": none. */
    wifi: string;
    /** By itself; else people do it in its settings. */
    joinsHotspots: boolean;
    isSearching: boolean;
    /** Tells a camera the home's network by sound. */
    isSending: boolean;
  };
  /** How often each kind of cloud recording can still be opened. */
  openings: Record<string, number>;
}

const GIGABYTE = 1e9;

/** A camera may be added with nothing but a name and a panel. */
function completed(camera: Partial<Camera>, id: string): Camera {
  return {
    name: id,
    deviceModel: 'IPC-C22',
    version: '2.800.0000000.8.R',
    status: 'online',
    ability: 'WLAN,MotionDetect,AlarmMD,LocalStorage,SCCode',
    boundBy: 'app',
    accounts: [],
    password: CAMERA_PASSWORD,
    safetyCode: id.slice(-8),
    batteries: [],
    wifi: 'Berg home',
    zone: { areaIndex: 38, timeZone: 1, beginSunTime: '03-28 02:00:00', endSunTime: '10-31 03:00:00' },
    card: { total: 64 * GIGABYTE, used: 23.4 * GIGABYTE },
    update: { version: '2.820.0000000.3.R', description: 'Sees people better in the dark.' },
    ...camera,
    channels: (camera.channels ?? [{ channelId: '0', channelName: camera.name ?? id, status: 'online' }]).map(channel => ({
      looksForMotion: true,
      ...channel,
    })),
  };
}

/** What a patch from outside left out. */
export function complete(state: CamerasState): void {
  for (const [id, camera] of Object.entries(state.devices)) Object.assign(camera, completed(camera, id));
  for (const member of ['tokens', 'accounts', 'snapshots', 'viewers', 'openings'] as const) state[member] ??= {};
  state.alarms ??= [];
}

export function newState(clock: Clock): CamerasState {
  const devices = structuredClone({ ...CAMERAS, ...SHELF }) as Record<string, Camera>;
  const panels = new Set(Object.values(devices).flatMap(({ accounts = [] }) => accounts));
  const accounts = Object.fromEntries([...panels].map(panel => [panel, `open-${panel.toLowerCase()}`]));
  const phone = { wifi: 'Berg home', joinsHotspots: true, isSearching: false, isSending: false };
  const state: CamerasState = {
    phone,
    tokens: {},
    accounts,
    devices,
    alarms: alarmsOfCameras(clock),
    snapshots: {},
    viewers: {},
    openings: { 3: 2, 114: 1, 115: 0 },
  };
  complete(state);
  return state;
}
