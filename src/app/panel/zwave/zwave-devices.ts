import { number } from '#core/records/list-of';
import { quantity } from '#core/texts/quantity';
import type { IconName } from '#ui/pictures/icons';
import type { NodeId, ZwaveDeviceRecord, ZwaveGatewayRecord, ZwaveInterfaces, ZwaveInterfaceType } from './zwave-data.service.ts';

/** A Z-Wave device as the app shows it. */
export interface ZwaveDeviceEntry {
  device_id: NodeId;
  /** The id of its record in the backend's mirror. */
  doc_id: string;
  /** Empty when nobody has named it. */
  name: string;
  /** What can be commanded; missing for sensors. */
  type?: ZwaveInterfaceType;
  icon: IconName;
  /** The id of the interface by which the device is commanded. */
  ifd?: string | undefined;
  /** Of a switch: on, also when it tells no state. Of a lock: unlocked; missing when nobody knows. */
  state?: boolean | undefined;
  /** Time of its last report. "0": it sleeps, or doesn't answer. */
  utime?: string | undefined;
  /** Of a lock's door: "0" alarm, "1" closed and locked, "2" open, "3" closed and unlocked. */
  cond?: string | undefined;
  /** Like "12.35W". */
  readings: string[];
  /** Per cent; "255": low. Empty when it tells none; missing for devices without a battery. */
  battery?: string;
}

/** Where the installer's work on the gateway stands. */
export type Installation = 'installed' | 'installing' | 'uninstalling' | 'failed' | 'none';

const LOCKED = '255';
const UNITS: Record<string, string> = { 0: 'kWh', 2: 'W', 4: 'V', 5: 'A' };

export const isAsleep = ({ utime }: ZwaveDeviceEntry): boolean => utime === '0';
export const nameOf = ({ name, device_id }: ZwaveDeviceEntry): string => name || String(device_id);

/** The first endpoint stands for the whole device: it is the one that is commanded, so its state is shown, too. */
export function devicesOf(records: readonly ZwaveDeviceRecord[]): ZwaveDeviceEntry[] {
  return records.flatMap(({ id, name, data }) => {
    const [endpoint] = data.endpoints ?? [];
    return endpoint ? [{ device_id: data.id, doc_id: id, name: name ?? '', ...kindOf(endpoint.interfaces ?? {}) }] : [];
  });
}

function kindOf({
  DOOR_LOCK: lock,
  SWITCH_BINARY: power,
  METER: meter,
  BATTERY: battery,
}: ZwaveInterfaces): Omit<ZwaveDeviceEntry, 'device_id' | 'doc_id' | 'name'> {
  const charge = battery?.zwif_battery_get_passiv?.battery;
  const common = { readings: readingsOf(meter), ...(battery && { battery: String(number.parse(charge?.level) ?? '') }) };
  if (lock) {
    const { mode, cond, utime } = lock.zwif_dlck_get_passiv?.dlck_op ?? {};
    // Other modes mean partly open, open for a while, or unknown. None of them may read "locked".
    const state = mode === '0' ? true : mode === LOCKED ? false : undefined;
    return { ...common, type: 'DOOR_LOCK', icon: 'key', ifd: lock.id, state, utime, cond };
  }
  if (power) {
    const { state, utime } = power.zwif_switch_get_passiv?.switch ?? {};
    return { ...common, type: 'SWITCH_BINARY', icon: 'power', ifd: power.id, state: state !== '0', utime };
  }
  return { ...common, icon: 'logo-rss', utime: charge?.utime };
}

function readingsOf(meter: ZwaveInterfaces['METER']): string[] {
  return (meter?.zwif_meter_get_passiv ?? []).flatMap(({ meter: { value, unit } = {} }) =>
    Number(value) > 0 ? [quantity(Number(value), UNITS[unit ?? ''] ?? '', 2)] : [],
  );
}

export function installationOf(gateway: ZwaveGatewayRecord | undefined): Installation {
  const { installed, inProgress, pending, error } = gateway?.installationStatus ?? {};
  if (error) return 'failed';
  if (inProgress || pending) return installed ? 'uninstalling' : 'installing';
  return installed ? 'installed' : 'none';
}
