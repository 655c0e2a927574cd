import type { AjaxDevice } from '#panel/hub/hub-records';

export interface RoomClimate {
  /** °C, with one decimal. */
  average?: number;
  /** Not all devices in the room are read yet. */
  isUnread: boolean;
  /** A device in the room guards also while the home is disarmed. */
  isAlwaysActive: boolean;
}

/** What the devices tell of their rooms, by the rooms' ids. The average leaves out sockets: they measure their own heat. */
export function climatesOf(devices: readonly AjaxDevice[]): Map<string, RoomClimate> {
  const ids = new Set(devices.flatMap(({ roomId }) => roomId ?? []));
  return new Map(
    [...ids].map(id => {
      const inside = devices.filter(({ roomId }) => roomId === id);
      const isUnread = inside.some(device => device.isUnread);
      const temperatures = inside.flatMap(({ deviceType, temperature }) => (deviceType === 'Socket' ? [] : (temperature ?? [])));
      const sum = temperatures.reduce((sum, temperature) => sum + temperature, 0);
      return [
        id,
        {
          isUnread,
          ...(!isUnread && temperatures.length && { average: Math.round((sum / temperatures.length) * 10) / 10 }),
          isAlwaysActive: inside.some(({ alwaysActive }) => alwaysActive === true),
        },
      ];
    }),
  );
}
