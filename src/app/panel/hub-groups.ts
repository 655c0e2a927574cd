import type { Choice } from '#ui/choice.component';
import type { AjaxGroup, GroupsPermissions } from './hub-records.ts';

const ARM_AND_DISARM = ['ARM', 'DISARM'];

export const groupChoices = (groups: readonly AjaxGroup[] = []): Choice<string>[] => groups.map(({ id, groupName }) => ({ value: id, text: groupName }));

/** "Indoors (ID 01)": the group of a device, if it is in one. */
export function groupLabel(groupId: string | null | undefined, groups: readonly AjaxGroup[] = []): string | undefined {
  return groupId ? `${groups.find(({ id }) => id === groupId)?.groupName ?? ''} (ID\u00a0${groupId.slice(-2)})` : undefined;
}

/** Ids of the groups that may be armed and disarmed. */
export const allowedGroups = (permissions: GroupsPermissions): string[] =>
  (permissions ?? []).filter(({ groupPermissions }) => ARM_AND_DISARM.every(right => groupPermissions?.includes(right))).map(({ groupId }) => groupId);

/** Allows these groups and no other. A group that was made later has no entry yet. */
export function allowGroups(permissions: GroupsPermissions, chosen: readonly string[]): NonNullable<GroupsPermissions> {
  const known = permissions ?? [];
  const added = chosen.filter(id => !known.some(({ groupId }) => groupId === id)).map(groupId => ({ groupId }));
  return [...known, ...added].map(entry => ({ ...entry, groupPermissions: chosen.includes(entry.groupId) ? ARM_AND_DISARM : [] }));
}

/** Adds a right to a list of them, or takes it away. */
export const withRight = (rights: readonly string[] | null | undefined, right: string, isAllowed: boolean): string[] => [
  ...(rights ?? []).filter(other => other !== right),
  ...(isAllowed ? [right] : []),
];
