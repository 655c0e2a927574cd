/*
 * Answers the requests that link, change, command and unlink the devices of a hub. Each handler
 * runs through cloud.inHub, which has already checked the person, the hub and the stated needs,
 * and then works directly on the shared state. Devices waiting to be linked are in
 * state.newDevices: linking moves one from there into hub.devices, and unlinking puts it back.
 * Whatever takes time, such as the search, the registration or a photo, is scheduled with
 * cloud.later and so follows the cloud's clock.
 */
import type { Answers } from '../table.ts';
import { isGuarded } from './arming-state.ts';
import { MEASURED, newDevice } from './device-types.ts';
import { byDevice } from './events.ts';
import { found, Refusal, type HubCloud, type Visit } from './hub-cloud.ts';
import { photoAddress } from './pictures.ts';
import type { Device } from './state.ts';

const PHOTO_MS = 3000;
const REGISTRATION_MS = 3000;
/**
 * Handled apart from MEASURED: a new value from the app is accepted, and the old one stays when
 * none is sent.
 */
const WRITE_ONLY = ['password', 'forceDisarmPassword'];

export function devices(cloud: HubCloud): Answers {
  const { state } = cloud;
  // Shared by the handlers that change the setup: they need this permission and a hub that is both
  // connected and disarmed.
  const settings = { permission: 'DEVICE_ADD_UPDATE_DELETE', hub: 'disarmed' } as const;

  /** Looks once a second, so that a device is also found when it is switched on during the search. */
  const search = (id: string): Promise<{ deviceType: string; color: string }> =>
    new Promise((resolve, reject) => {
      const end = cloud.now() + state.settings.searchSeconds * 1000;
      const look = () => {
        // The device is looked for before the time is checked, so one switched on in the last
        // second is still found.
        const device = state.newDevices[id];
        if (device) resolve(device);
        else if (cloud.now() >= end) reject(new Refusal(408, 'Device search timeout'));
        else cloud.later(1000, look);
      };
      cloud.later(1000, look);
    });

  return {
    linkDeviceAjax: cloud.inHub(settings, async ({ hub, body }) => {
      const { deviceQrCode, deviceName, roomId, groupId } = body as Record<string, string>;
      const code = String(deviceQrCode).toUpperCase();
      if (!/^([0-9A-F]{6}|[0-9A-F]{9}|[0-9A-F]{11})$/.test(code)) throw new Refusal(400, 'Device QR code should be in format 000000000');
      // Longer codes are cut to eight digits, so 30A1C0011 gives 30A1C001, while a code of six
      // digits is the id as it stands.
      const id = code.slice(0, 8);
      // An id may be in use on one hub at a time, so all hubs are looked through, not just this
      // one.
      if (Object.values(state.hubs).some(({ devices }) => id in devices)) throw new Refusal(409, 'Device was already linked');
      // Room and group are checked before the search, so that a wrong id is refused at once and
      // not after a long wait.
      found(hub.rooms, roomId, 'ROOM');
      if (groupId) found(hub.groups, groupId, 'GROUP');
      const device = newDevice({ ...(await search(id)), id, deviceName: deviceName!, roomId: roomId!, groupId: groupId ?? null, state: 'WAIT_REGISTRATION' });
      delete state.newDevices[id];
      hub.devices[id] = device;
      cloud.later(REGISTRATION_MS, () => (device.state = 'ACTIVE'));
      cloud.log(hub, byDevice(hub, device, 'ABS_08', 'LIFECYCLE'));
      return device;
    }),

    updateDeviceAjax: cloud.inHub(settings, ({ hub, place, body }) => {
      const before = found(hub.devices, place['deviceId'], 'DEVICE');
      // The app's body replaces the record as a whole, but id and type come from the stored one,
      // so settings cannot turn a device into another.
      const after: Device = { ...(body as Device), id: before.id, deviceType: before.deviceType };
      found(hub.rooms, after.roomId, 'ROOM');
      if (after.groupId !== null) found(hub.groups, after.groupId, 'GROUP');
      // If the app still says reedClosed true while the stored door is open, the stored false
      // wins.
      for (const field of MEASURED) if (field in before) after[field] = before[field];
      // Both a missing value and null keep the stored password, as ??= replaces either.
      for (const field of WRITE_ONLY) if (field in before) after[field] ??= before[field];
      hub.devices[before.id] = after;
    }),

    unlinkDeviceAjax: cloud.inHub(settings, ({ hub, place }) => {
      const device = found(hub.devices, place['deviceId'], 'DEVICE');
      cloud.log(hub, byDevice(hub, device, 'ABS_09', 'LIFECYCLE'));
      delete hub.devices[device.id];
      // Only type and colour are kept, so a device linked again starts with the default settings
      // of its type.
      state.newDevices[device.id] = { deviceType: device.deviceType, color: device.color };
      // Devices that used a removed extender fall back to 0, which stands for none. An index of 0
      // is passed over, since it would match the devices without an extender.
      for (const other of Object.values(hub.devices))
        if (device['cmsDeviceIndex'] && other['assignedExtender'] === device['cmsDeviceIndex']) other['assignedExtender'] = 0;
    }),

    sendCommandToDevice: cloud.inHub({ hub: 'online' }, visit => {
      const { hub, member, place, body } = visit;
      const device = found(hub.devices, place['deviceId'], 'DEVICE');
      const command = String(body['command']);
      // A value counts as support when it is truthy: switchState is a list, and even an empty list
      // would do. A command not named here yields undefined and is refused.
      const fits = {
        SWITCH_ON: device.switchState,
        SWITCH_OFF: device.switchState,
        MAKE_PHOTO: 'photoOnDemandAvailabilityState' in device,
        SOUND_TEST_START: 'v2sirenVolumeLevel' in device,
      };
      if (!fits[command as keyof typeof fits] || body['deviceType'] !== device.deviceType)
        throw new Refusal(400, `${command} is not supported by ${device.deviceType}`);
      if (!device.online) throw new Refusal(409, 'Device is offline');
      // Photos leave before the permission check below because takePhoto applies rights of its
      // own.
      if (command === 'MAKE_PHOTO') return takePhoto(cloud, visit, device);
      if (!member.permissions.includes(command === 'SOUND_TEST_START' ? 'DEVICE_ADD_UPDATE_DELETE' : 'STATE_COMMANDS')) throw new Refusal(403, 'Forbidden');
      if (command === 'SOUND_TEST_START') return;
      const isOn = command === 'SWITCH_ON';
      device.switchState = [isOn ? 'SWITCHED_ON' : 'SWITCHED_OFF'];
      if ('currentMilliAmpers' in device) device['currentMilliAmpers'] = isOn ? 400 : 0;
      cloud.log(hub, byDevice(hub, device, isOn ? '22' : '23', 'COMMON'));
    }),

    rangeExtenderBind: cloud.inHub(settings, ({ hub, place }) => {
      const device = found(hub.devices, place['deviceId'], 'DEVICE');
      const extender = found(hub.devices, place['rexId'], 'DEVICE');
      // Extenders are recognised by cmsDeviceIndex and cameras by photosPerAlarm; neither can be
      // bound.
      if ('cmsDeviceIndex' in device || 'photosPerAlarm' in device)
        throw new Refusal(400, `RangeExtender device doesn't support binding to ${device.deviceType}`);
      device['assignedExtender'] = extender['cmsDeviceIndex'];
    }),

    rangeExtenderUnBind: cloud.inHub(settings, ({ hub, place }) => {
      found(hub.devices, place['deviceId'], 'DEVICE')['assignedExtender'] = 0;
    }),
  };
}

function takePhoto(cloud: HubCloud, { hub, member }: Visit, device: Device): void {
  const isAllowed = hub.record.photoOnDemandDetails.enabledOnDemandPhotoFeatures.includes('MAKE_PHOTO_COMMAND');
  const right = member.photoOnDemandPermissions.find(({ targetDeviceId }) => targetDeviceId === device.id);
  // The owner needs no entry of their own. Others need an active one, which holds either at any
  // time or only while the device is guarded.
  const hasRight = member.hubBindingRole === 'MASTER' || (right?.active && (right.availabilityCondition === 'ALWAYS_AVAILABLE' || isGuarded(hub, device)));
  if (!isAllowed || !hasRight) throw new Refusal(403, 'Forbidden');
  // The fixed eventCode follows the spread and replaces the one from byDevice, which for a
  // MotionCamOutdoorPhod would be M_18_36.
  const entry = cloud.log(hub, {
    ...byDevice(hub, device, '36', 'COMMON'),
    eventCode: 'M_0D_36',
    additionalData: { additionalDataType: 'PHOTOS_RESOURCE_DESCRIPTION', orderedResourceLinks: [{ status: 'IN_PROGRESS' }] },
  });
  // cloud.log returns the very object it stored, so changing it here turns the logged entry from
  // IN_PROGRESS to READY.
  cloud.later(PHOTO_MS, () => (entry.additionalData!.orderedResourceLinks = [{ status: 'READY', url: photoAddress(device, entry.timestamp) }]));
}
