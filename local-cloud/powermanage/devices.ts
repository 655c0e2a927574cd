/*
 * Looks up and describes the devices of a panel. Nothing here changes the panel: the helpers read
 * its `devices` record afresh on each call, and `troublesOf` joins each trouble with what
 * `described` says of its device.
 */
import type { Device, Panel } from './state.ts';

/** Devices are numbered within their type. */
export const findDevice = ({ devices }: Panel, type: string, number: string | number): Device | undefined =>
  Object.values(devices).find(device => device.device_type === type && String(device.device_number) === String(number));

export const camerasOf = ({ devices }: Panel): Device[] => Object.values(devices).filter(({ subtype }) => subtype.includes('CAMERA'));

/**
 * A bypassed device does not count as open, however it stands.
 */
export const standsOpen = ({ open, traits }: Device): boolean => !!open && !traits.bypass?.enabled;

export const locationOf = (device: Device | undefined): string => device?.traits.location?.name ?? '';

/** How alarms and troubles name a device. */
export const described = (device: Device) => ({
  device_type: device.device_type,
  zone_type: device.zone_type ?? '',
  zone: device.zone_type ? device.device_number : null,
  location: locationOf(device).toUpperCase().replaceAll(' ', '_'),
  partitions: device.partitions ?? ['ALL'],
});

/**
 * A device with two TROUBLE warnings gives two entries.
 */
export const troublesOf = ({ devices }: Panel) =>
  Object.values(devices).flatMap(device =>
    device.warnings.filter(({ severity }) => severity === 'TROUBLE').map(({ type }) => ({ trouble_type: type, ...described(device) })),
  );
