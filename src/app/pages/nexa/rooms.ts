import type { NexaNode, NexaRoom } from './nexa-records.ts';

/** The devices without a room. */
export const NO_ROOM = 'noRoom';
/** Every device, by its room. */
export const ALL_ROOMS = 'allRoom';

export interface Section {
  /** Id of a room, or `NO_ROOM`. */
  id: string;
  /** Only where several rooms stand below each other; the devices without a room have none. */
  name?: string;
  nodes: NexaNode[];
  /** Not even a hidden device belongs to it. */
  isEmpty: boolean;
}

/** Id of the device's room. If that isn't among the known `rooms`, the device counts as having none: else nobody would find it. */
export const roomOf = ({ roomId }: NexaNode, rooms?: readonly NexaRoom[]): string =>
  !roomId || roomId === '0' || rooms?.every(({ id }) => id !== roomId) ? NO_ROOM : roomId;

/** What is selected: the last choice, or all rooms if that one has gone; the first room when nothing was chosen yet. */
export function selectedRoom(chosen: string | null | undefined, rooms: readonly NexaRoom[]): string {
  if (!chosen) return rooms[0]?.id ?? NO_ROOM;
  return [NO_ROOM, ALL_ROOMS, ...rooms.map(({ id }) => id)].includes(chosen) ? chosen : ALL_ROOMS;
}

/** The devices to show, by room. */
export function sectionsOf(selected: string, rooms: readonly NexaRoom[], nodes: readonly NexaNode[]): Section[] {
  const section = (id: string, name?: string): Section => {
    const own = nodes.filter(node => roomOf(node, rooms) === id);
    // Sensors of this kind show only when the devices without a room are chosen, not among all devices.
    const shown = own.filter(({ hideInApp, type }) => hideInApp === false && (type !== 'Hideki' || selected === NO_ROOM));
    return { id, ...(name !== undefined && { name }), nodes: shown, isEmpty: !own.length };
  };
  if (selected !== ALL_ROOMS) return [section(selected)];
  const without = section(NO_ROOM);
  return [...rooms.map(({ id, name }) => section(id, name)), ...(without.nodes.length ? [without] : [])];
}
