// What apps read of a hub: the hub itself and its collections, each below the hub's own address.
import type { Answers } from '../table.ts';
import { stateOf } from './arming-state.ts';
import { cardStatus } from './cards.ts';
import { found, Refusal, type HubCloud, type Visit } from './hub-cloud.ts';
import type { Permission } from './permissions.ts';
import type { AccessCode, Device, Hub } from './state.ts';

const PAGE = 20;

interface Collection {
  permission?: Permission;
  list: (visit: Visit) => unknown;
  one?: (hub: Hub, id: string) => unknown;
}

export function reading(cloud: HubCloud): Answers {
  const collections: Record<string, Collection> = {
    rooms: { permission: 'GET', list: ({ hub }) => Object.values(hub.rooms) },
    groups: { list: ({ hub }) => Object.values(hub.groups) },
    devices: {
      permission: 'GET',
      list: ({ hub }) => Object.values(hub.devices).map(inBrief),
      one: (hub, id) => withoutCodes(found(hub.devices, id, 'DEVICE')),
    },
    users: {
      list: ({ hub }) => Object.values(hub.users).map(({ id, firstName, lastName, hubBindingRole }) => ({ id, firstName, lastName, hubBindingRole })),
      one: (hub, id) => found(hub.users, id, 'USER'),
    },
    invites: { permission: 'USER_ADD', list: ({ hub }) => hub.invites },
    logs: { permission: 'EVENTS_GET', list: visit => logPage(visit) },
    cameras: { permission: 'CAMERA_GET', list: () => [] },
    accessCodes: {
      permission: 'HUB_OTHER_SETTINGS_UPDATE',
      list: ({ hub }) => Object.values(hub.accessCodes).map(({ id, name }) => ({ id, name })),
      one: (hub, id) => readable(found(hub.accessCodes, id, 'ACCESS_CODE')),
    },
    'accessControl/entities': {
      list: ({ hub }) => Object.values(hub.cards).map(({ id, name }) => ({ id, name })),
      one: (hub, id) => found(hub.cards, id, 'ACCESS_CARD'),
    },
    'accessControl/status': { list: ({ hub, query }) => cardStatus(cloud, hub, query.get('token')) },
  };

  return {
    getAjaxPanelInfo: cloud.inHub({}, visit => {
      const { hub, member, place } = visit;
      const more = place['more']!.slice(1);
      if (!more) return { ...hub.record, state: stateOf(hub) };
      const [whole, path = more, id] = /^(accessControl\/\w+|\w+)(?:\/([^/]+))?$/.exec(more) ?? [];
      const collection = whole ? collections[path] : undefined;
      if (!collection || (id && !collection.one)) throw new Refusal(501, `not built: ${more}`);
      if (collection.permission && !member.permissions.includes(collection.permission)) throw new Refusal(403, 'Forbidden');
      return id ? collection.one!(hub, id) : collection.list(visit);
    }),
  };
}

/** The list tells only what a device is and where it belongs. */
const inBrief = ({ id, deviceName, deviceType, color, roomId, groupId, online, assignedExtender }: Device) => ({
  id,
  deviceName,
  deviceType,
  color,
  roomId,
  groupId: groupId ?? null,
  online,
  assignedExtender,
});

/** A keypad's codes can be set, but never read. */
function withoutCodes(device: Device): Device {
  const hidden = ['password', 'forceDisarmPassword'].filter(field => field in device).map(field => [field, null]);
  return { ...device, groupId: device.groupId ?? null, ...Object.fromEntries(hidden) };
}

const readable = ({ password: _, duressPassword: __, ...code }: AccessCode) => code;

/** Newest first. */
function logPage({ hub, query, session }: Visit): unknown[] {
  const page = Number(query.get('page') ?? 1);
  const numbers = Object.keys(hub.logs).map(Number).reverse();
  if (page === 1) session.logFrom = numbers[0];
  const stable = numbers.filter(number => number <= (session.logFrom ?? Infinity));
  return stable.slice((page - 1) * PAGE, page * PAGE).map(number => hub.logs[number]);
}
