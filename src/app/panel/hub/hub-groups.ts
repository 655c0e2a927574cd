import type { Choice } from '#ui/controls/choice.component';
import type { AjaxGroup, GroupsPermissions } from './hub-records.ts';

export const ARM_AND_DISARM = ['ARM', 'DISARM'];

export const groupChoices = (groups: readonly AjaxGroup[] = []): Choice<string>[] => groups.map(({ id, groupName }) => ({ value: id, text: groupName }));

/** "Indoors (ID 01)": the group of a device, if it is in one. */
export function groupLabel(groupId: string | null | undefined, groups: readonly AjaxGroup[] = []): string | undefined {
  return groupId ? `${groups.find(({ id }) => id === groupId)?.groupName ?? ''} (ID\u00a0${groupId.slice(-2)})` : undefined;
}

/** Ids of the groups that may be armed and disarmed. */
export const allowedGroups = (permissions: GroupsPermissions): string[] =>
  (permissions ?? []).filter(({ groupPermissions }) => ARM_AND_DISARM.every(right => groupPermissions?.includes(right))).map(({ groupId }) => groupId);

/** The permissions, with what people ticked and cleared since the form has `shown` them. A new group may have no entry yet. */
export function allowGroups(permissions: GroupsPermissions, shown: readonly string[], chosen: readonly string[]): NonNullable<GroupsPermissions> {
  const known = permissions ?? [];
  const isTouched = (id: string) => shown.includes(id) !== chosen.includes(id);
  const added = chosen.filter(id => isTouched(id) && !known.some(({ groupId }) => groupId === id)).map(groupId => ({ groupId }));
  return [...known, ...added].map(entry =>
    isTouched(entry.groupId) ? { ...entry, groupPermissions: chosen.includes(entry.groupId) ? ARM_AND_DISARM : [] } : entry,
  );
}

/** Adds a right to a list of them, or takes it away. */
export const withRight = (rights: readonly string[] | null | undefined, right: string, isAllowed: boolean): string[] => [
  ...(rights ?? []).filter(other => other !== right),
  ...(isAllowed ? [right] : []),
];
