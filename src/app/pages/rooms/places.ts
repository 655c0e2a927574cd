import type { TextKey } from '#core/texts/translate.service';
import { tail } from '#sdk/address';
import { groupRecord, roomRecord } from '#panel/hub/hub-changes';
import { AjaxGroup, AjaxGroups, AjaxRoom, AjaxRooms } from '#panel/hub/hub-records';
import type { OpenHub } from '#panel/hub/open-hub';

export interface Place {
  id: string;
  name: string;
}

/** What people can set for a room or group. Rooms have only a name. */
export interface PlaceFields {
  name: string;
  bulkArmInvolved: boolean;
  bulkDisarmInvolved: boolean;
}

/** What differs between rooms and groups: their texts and their requests. */
export interface PlaceKind {
  readonly texts: Readonly<Record<'add' | 'edit' | 'name' | 'info' | 'delete', TextKey>>;
  list(hub: OpenHub): Promise<Place[]>;
  /** Undefined when the cloud doesn't tell what it has made. */
  create(hub: OpenHub, name: string): Promise<Place | undefined>;
  change(hub: OpenHub, id: string, changes: Partial<PlaceFields>): Promise<unknown>;
  delete(hub: OpenHub, id: string): Promise<unknown>;
  savePicture(hub: OpenHub, id: string, image: Blob): Promise<unknown>;
  deletePicture(hub: OpenHub, id: string): Promise<unknown>;
}

const ofRoom = ({ id, roomName }: AjaxRoom): Place => ({ id, name: roomName });
const ofGroup = ({ id, groupName }: AjaxGroup): Place => ({ id, name: groupName });

export const ROOM: PlaceKind = {
  texts: { add: 'ADD_ROOM', edit: 'EDIT_ROOM', name: 'ROOM_NAME', info: 'ROOM_SETTINGS_INFO', delete: 'DELETE_ROOM' },
  list: async hub => (await hub.read(tail`rooms`, AjaxRooms)).found.map(ofRoom),
  async create(hub, roomName) {
    const { data } = AjaxRoom.safeParse(await hub.order('roomCreate', { roomName }));
    return data && ofRoom(data);
  },
  change: (hub, id, { name }) => hub.change(roomRecord(id), room => ({ ...room, ...(name !== undefined && { roomName: name }) })),
  delete: (hub, roomId) => hub.order('roomDelete', { roomId }),
  savePicture: (hub, roomId, image) => hub.order('roomUpdateImage', { roomId, image }),
  deletePicture: (hub, roomId) => hub.order('roomDeleteImage', { roomId }),
};

export const GROUP: PlaceKind = {
  texts: { add: 'ADD_GROUP', edit: 'EDIT_GROUP', name: 'GROUP_NAME', info: 'GROUP_SETTINGS_INFO', delete: 'DELETE_GROUP' },
  list: async hub => (await hub.read(tail`groups`, AjaxGroups)).found.map(ofGroup),
  async create(hub, groupName) {
    const { data } = AjaxGroup.safeParse(await hub.order('groupCreate', { groupName }));
    return data && ofGroup(data);
  },
  change: (hub, id, { name, ...flags }) => hub.change(groupRecord(id), group => ({ ...group, ...flags, ...(name !== undefined && { groupName: name }) })),
  delete: (hub, groupId) => hub.order('groupDelete', { groupId }),
  savePicture: (hub, groupId, image) => hub.order('groupUpdateImage', { groupId, image }),
  deletePicture: (hub, groupId) => hub.order('groupDeleteImage', { groupId }),
};
