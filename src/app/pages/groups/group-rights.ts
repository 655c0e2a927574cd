import type { AjaxHubUser } from '#panel/hub-records';

/** Some people have an entry for a group that allows nothing. */
export const mayOperate = ({ groupsPermissions }: AjaxHubUser, group: string): boolean =>
  !!groupsPermissions?.some(({ groupId, groupPermissions }) => groupId === group && groupPermissions?.length);

/** Only the entry of this group changes. */
export function withGroupRight(user: AjaxHubUser, groupId: string, isGiven: boolean): AjaxHubUser {
  if (mayOperate(user, groupId) === isGiven) return user;
  const others = (user.groupsPermissions ?? []).filter(entry => entry.groupId !== groupId);
  return { ...user, groupsPermissions: isGiven ? [...others, { groupId, groupPermissions: ['ARM', 'DISARM'] }] : others };
}
