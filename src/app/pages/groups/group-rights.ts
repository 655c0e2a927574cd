import { ARM_AND_DISARM } from '#panel/hub/hub-groups';
import type { AjaxHubUser } from '#panel/hub/hub-records';

/** Whether a user may arm a group, disarm it, or both. An entry for the group may also allow nothing. */
export const mayOperate = ({ groupsPermissions }: AjaxHubUser, group: string): boolean =>
  !!groupsPermissions?.some(({ groupId, groupPermissions }) => groupId === group && groupPermissions?.length);

/** The user with or without that right. Other groups' entries stay as they are. */
export function withGroupRight(user: AjaxHubUser, groupId: string, isGiven: boolean): AjaxHubUser {
  if (mayOperate(user, groupId) === isGiven) return user;
  const isIt = (entry: { groupId: string }) => entry.groupId === groupId;
  const [known, others] = [user.groupsPermissions?.find(isIt), (user.groupsPermissions ?? []).filter(entry => !isIt(entry))];
  return { ...user, groupsPermissions: isGiven ? [...others, { ...known, groupId, groupPermissions: ARM_AND_DISARM }] : others };
}
