// Codes for people who use the keypads, but aren't users of the hub.
import type { Answers } from '../table.ts';
import { aboutPart } from './events.ts';
import { found, newId, Refusal, type HubCloud } from './hub-cloud.ts';
import type { AccessCode, Hub } from './state.ts';

/**
 * Answers the requests that create, change and delete codes in hub.accessCodes. Two checks guard
 * the index and the digits; they throw before anything is stored, so a refused request leaves the
 * hub as it was.
 */
export function accessCodes(cloud: HubCloud): Answers {
  const rights = { permission: 'HUB_OTHER_SETTINGS_UPDATE', hub: 'online' } as const;

  // With ownId, a code may keep its own index on an update. Without it, as on creation, every
  // existing code counts as taken.
  const checkIndex = (hub: Hub, value: unknown, ownId?: string): number => {
    const index = Number(value);
    const isFree = Object.values(hub.accessCodes).every(other => other.id === ownId || other.index !== index);
    // Text such as "305" becomes 305 and passes if free, while a missing index becomes NaN and is
    // refused.
    if (!Number.isInteger(index) || index < 301 || index > 399 || !isFree) throw new Refusal(400, 'Validation error', [{ field: 'index' }]);
    return index;
  };
  /** `own` is what it replaces: whoever sends the same again, because the answer was lost, is told that it is so. */
  const checkPassword = (hub: Hub, password: unknown, own?: string | null): string => {
    // Only a string is accepted, so leading zeros survive: "0042" has its four digits.
    if (typeof password !== 'string' || !/^\d{4,6}$/.test(password)) throw new Refusal(400, 'Validation error', [{ field: 'password' }]);
    // Passwords and duress passwords share one pool: digits that serve as either in one code can't
    // be given to another.
    const isUsed = password !== own && Object.values(hub.accessCodes).some(other => [other.password, other.duressPassword].includes(password));
    if (isUsed) throw new Refusal(409, 'Validation error', [{ objectType: 'NewAccessCode', field: 'password', error: 'NOT UNIQUE' }]);
    return password;
  };

  return {
    createAccessCode: cloud.inHub(rights, ({ hub, body }) => {
      const { name, password, duressPassword } = body;
      // Both checks run while this object is being built, before it joins the hub.
      const code: AccessCode = {
        id: newId(),
        index: checkIndex(hub, body['index']),
        name: String(name ?? ''),
        enabled: true,
        armingPermissions: [],
        groupsPermissions: Object.keys(hub.groups).map(groupId => ({ groupId, groupPermissions: ['ARM', 'DISARM'] })),
        password: checkPassword(hub, password),
        duressPassword: duressPassword ? checkPassword(hub, duressPassword) : null,
      };
      hub.accessCodes[code.id] = code;
      cloud.log(hub, aboutPart('M_30_08', code.name, 'ACCESS_CODE', code.id));
      return { id: code.id };
    }),
    updateAccessCode: cloud.inHub(rights, ({ hub, place, body }) => {
      const { id, password, duressPassword } = found(hub.accessCodes, place['accessCodeId'], 'ACCESS_CODE');
      // The body replaces the whole record, so fields it leaves out are gone. What follows the
      // spread wins: the id and both passwords stay, whatever the body says, and passwords change
      // only through their own requests.
      hub.accessCodes[id] = { ...(body as AccessCode), id, index: checkIndex(hub, body['index'], id), password, duressPassword };
    }),
    deleteAccessCode: cloud.inHub(rights, ({ hub, place }) => {
      delete hub.accessCodes[found(hub.accessCodes, place['accessCodeId'], 'ACCESS_CODE').id];
    }),
    updateAccessCodePassword: cloud.inHub(rights, ({ hub, place, body }) => {
      const code = found(hub.accessCodes, place['accessCodeId'], 'ACCESS_CODE');
      code.password = checkPassword(hub, body['newPassword'], code.password);
    }),
    updateAccessCodeDisarmPassword: cloud.inHub(rights, ({ hub, place, body }) => {
      const code = found(hub.accessCodes, place['accessCodeId'], 'ACCESS_CODE');
      code.duressPassword = checkPassword(hub, body['newPassword'], code.duressPassword);
    }),
    deleteAccessCodeDisarmPassword: cloud.inHub(rights, ({ hub, place }) => {
      found(hub.accessCodes, place['accessCodeId'], 'ACCESS_CODE').duressPassword = null;
    }),
  };
}
