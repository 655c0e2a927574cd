import type { TextKey } from '#core/texts/translate.service';
import type { AjaxHubUser, HubPermission } from '#panel/hub/hub-records';

/** The permissions that somebody gets with a role. */
const ADMIN_PERMISSIONS: readonly HubPermission[] = [
  'USER_ADD',
  'USER_DELETE',
  'USER_ROLE_UPDATE',
  'USER_PERMISSIONS_UPDATE',
  'USER_NOTIFICATION_SETTINGS_UPDATE',
  'ROOM_ADD_UPDATE_DELETE',
  'DEVICE_ADD_UPDATE_DELETE',
  'CAMERA_ADD_UPDATE_DELETE',
  'CAMERA_GET',
  'GROUP_ADD_UPDATE_DELETE',
  'EVENTS_GET',
  'GET',
  'ARM',
  'DISARM',
  'NIGHT_MODE',
  'PANIC',
  'HUB_NET_SETTINGS_UPDATE',
  'HUB_OTHER_SETTINGS_UPDATE',
  'STATE_COMMANDS',
  'FIRMWARE_COMMANDS',
  'SCENARIO',
  'CHIMES_UPDATE',
  'PRIVACY_ACCESS_SETTINGS',
];
const USER_PERMISSIONS: readonly HubPermission[] = [
  'ARM',
  'NIGHT_MODE',
  'DISARM',
  'PANIC',
  'STATE_COMMANDS',
  'CAMERA_GET',
  'EVENTS_GET',
  'GET',
  'CHIMES_UPDATE',
];

export const withRole = (user: AjaxHubUser, isAdmin: boolean): AjaxHubUser => ({
  ...user,
  hubBindingRole: isAdmin ? 'MASTER' : 'USER',
  permissions: [...(isAdmin ? ADMIN_PERMISSIONS : USER_PERMISSIONS)],
});

export interface Right {
  text: TextKey;
  /** Given and taken together. The first one tells whether somebody has the right. */
  permissions: readonly [HubPermission, ...HubPermission[]];
  /** Administrators always have it. */
  notForAdmins?: true;
}

export const PRIVACY: Right = { text: 'PRIVACY_SETTINGS_MANAGEMENT', permissions: ['PRIVACY_ACCESS_SETTINGS'] };
export const RIGHTS: readonly Right[] = [
  { text: 'ARM_MODE_CHANGE', permissions: ['ARM', 'DISARM', 'NIGHT_MODE'] },
  { text: 'PANIC', permissions: ['PANIC'] },
  { text: 'VIEW_CAMERAS', permissions: ['CAMERA_GET'] },
  { text: 'HOME_AUT_CONTROL', permissions: ['STATE_COMMANDS'] },
  { text: 'VIEW_DEV_ROOMS', permissions: ['GET'], notForAdmins: true },
  { text: 'CHIME_ACTIVATION', permissions: ['CHIMES_UPDATE'] },
];

export const hasRight = ({ permissions }: AjaxHubUser, { permissions: [first] }: Right): boolean => !!permissions?.includes(first);

export function withRight(user: AjaxHubUser, { permissions: wanted }: Right, isGiven: boolean): AjaxHubUser {
  const others = (user.permissions ?? []).filter(name => !wanted.some(permission => permission === name));
  return { ...user, permissions: isGiven ? [...others, ...wanted] : others };
}
