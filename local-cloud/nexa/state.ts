export type Value = boolean | number | string | null;

/** A device of a bridge. */
export interface Node {
  name: string;
  /** "ZWave", "Dummy" for virtual ones, "Hideki" for some sensors. */
  type: string;
  /** Empty or "0": in no room. */
  roomId: string;
  hideInApp: boolean;
  tags: string[];
  capabilities: string[];
  /** What it reported last, by capability. */
  lastEvents: Record<string, { value: Value; time: string }>;
}

export interface Room {
  name: string;
  backURL: string;
  favorite: boolean;
  tempSensor?: unknown;
}

export interface Bridge {
  name: string;
  version: string;
  internalIp?: string;
  externalIp?: string;
  /** Without `cloudOK` the cloud can't reach it, and it tells nothing. */
  info: { cloudOK: boolean; zwaveOK: boolean; sunrise: string; sunset: string; location: { lat: number; lon: number } };
  rooms: Record<string, Room>;
  nodes: Record<string, Node>;
  /** It lets devices join or leave. */
  run: 'include' | 'exclude' | null;
  /** It accepts the start of a run, and then reports nothing. */
  isSilent: boolean;
  /** A new device, with its id, whose button somebody has pressed: it joins with the next inclusion. */
  joining: (Pick<Node, 'name' | 'capabilities'> & { id: string }) | null;
  /** The id of the device that leaves with the next exclusion. */
  leaving: string | null;
}

export interface NexaState {
  accounts: Record<string, { password: string; bridges: string[] }>;
  bridges: Record<string, Bridge>;
  /** The phones that get the events of a bridge. */
  listeners: { user: string; bridges: string[] }[];
}
