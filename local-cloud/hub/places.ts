// Rooms, where devices hang, and groups, which are armed together.
import type { Answers } from '../table.ts';
import { aboutPart } from './events.ts';
import { found, newId, Refusal, type HubCloud } from './hub-cloud.ts';
import { upload } from './pictures.ts';

export function places(cloud: HubCloud): Answers {
  const { state } = cloud;
  // Handed to `inHub` with each handler: changing rooms asks for an online hub, changing groups
  // for a disarmed one.
  const forRooms = { permission: 'ROOM_ADD_UPDATE_DELETE', hub: 'online' } as const;
  const forGroups = { permission: 'GROUP_ADD_UPDATE_DELETE', hub: 'disarmed' } as const;
  // Refuses anything but a string with visible characters. The name is returned untrimmed, so
  // spaces around it are kept.
  const nameIn = (value: unknown): string => {
    if (typeof value !== 'string' || !value.trim()) throw new Refusal(400, 'Validation error');
    return value;
  };

  return {
    createRoom: cloud.inHub(forRooms, ({ hub, body }) => {
      const room = { id: newId(), roomName: nameIn(body['roomName']), imageUrls: null };
      hub.rooms[room.id] = room;
      cloud.log(hub, aboutPart('M_24_08', room.roomName, 'ROOM', room.id));
      return room;
    }),
    updateRoomInfo: cloud.inHub(forRooms, ({ hub, place, body }) => {
      found(hub.rooms, place['roomId'], 'ROOM').roomName = nameIn(body['roomName']);
    }),
    deleteRoom: cloud.inHub(forRooms, ({ hub, place }) => {
      const room = found(hub.rooms, place['roomId'], 'ROOM');
      // Keeps the `roomId` of every device on the hub pointing to a room that exists.
      if (Object.values(hub.devices).some(({ roomId }) => roomId === room.id)) throw new Refusal(409, "Can't delete room that contains any device");
      delete hub.rooms[room.id];
      cloud.log(hub, aboutPart('M_24_09', room.roomName, 'ROOM', room.id));
    }),
    updateRoomImage: cloud.inHub(forRooms, ({ hub, place, body }) => {
      // The room is looked up before `upload` runs, so an unknown room leaves no stray picture in
      // `state.pictures`.
      found(hub.rooms, place['roomId'], 'ROOM').imageUrls = upload(state, body);
    }),
    deleteRoomImage: cloud.inHub(forRooms, ({ hub, place }) => {
      found(hub.rooms, place['roomId'], 'ROOM').imageUrls = null;
    }),

    createGroup: cloud.inHub(forGroups, ({ hub, body }) => {
      // One above the highest id, padded to eight digits: after 00000001 and 00000003 comes
      // 00000004. The 0 in `Math.max` makes the first group 00000001, where an empty list would
      // give -Infinity. Deleting the highest group frees its id for the next one.
      const id = String(Math.max(0, ...Object.keys(hub.groups).map(Number)) + 1).padStart(8, '0');
      const group = { id, groupName: nameIn(body['groupName']), state: 'DISARMED', bulkArmInvolved: true, bulkDisarmInvolved: true, imageUrls: null } as const;
      // Stores a copy, so the object returned as the reply is not the one that later updates
      // change.
      hub.groups[id] = { ...group };
      cloud.log(hub, aboutPart('M_23_08', group.groupName, 'GROUP', id));
      return group;
    }),
    updateGroupInfo: cloud.inHub(forGroups, ({ hub, place, body }) => {
      const group = found(hub.groups, place['groupId'], 'GROUP');
      group.groupName = nameIn(body['groupName']);
      // A flag that is missing or not a boolean leaves the stored value as it is.
      for (const flag of ['bulkArmInvolved', 'bulkDisarmInvolved'] as const) if (typeof body[flag] === 'boolean') group[flag] = body[flag];
    }),
    deleteGroup: cloud.inHub(forGroups, ({ hub, place }) => {
      const group = found(hub.groups, place['groupId'], 'GROUP');
      if (Object.values(hub.devices).some(({ groupId }) => groupId === group.id)) throw new Refusal(409, "Can't delete group that contains any device");
      delete hub.groups[group.id];
      // Ids can be used again, so rights left behind here would apply to a later group with the
      // same id.
      for (const user of Object.values(hub.users)) user.groupsPermissions = user.groupsPermissions.filter(({ groupId }) => groupId !== group.id);
      cloud.log(hub, aboutPart('M_23_09', group.groupName, 'GROUP', group.id));
    }),
    updateGroupImage: cloud.inHub(forGroups, ({ hub, place, body }) => {
      found(hub.groups, place['groupId'], 'GROUP').imageUrls = upload(state, body);
    }),
    deleteGroupImage: cloud.inHub(forGroups, ({ hub, place }) => {
      found(hub.groups, place['groupId'], 'GROUP').imageUrls = null;
    }),
  };
}
