import { Injectable, inject } from '@angular/core';
import { isOffline } from '#core/texts/failure-text';
import { tail } from '#sdk/address';
import { AjaxGroups } from '#panel/hub/hub-records';
import { OpenHub } from '#panel/hub/open-hub';
import { isLostHub } from '#panel/lost-panel';
import { isNightModeOn, stateOfGroup, stateOfHub } from './arm-state.ts';
import { HUB, NIGHT, type Area, type Explanation, type Order, type PanelAreas, type PanelState, type Room } from './panel-areas.ts';

/** Milliseconds that the rooms may take. After that "Disarm" shows without them, for people who come home. */
const PROMPT = 3000;

/** The groups of a hub, or the hub as a whole. */
@Injectable()
export class HubAreas implements PanelAreas {
  private readonly hub = inject(OpenHub);
  private rooms?: readonly Room[] | undefined;

  readonly settlesIn = 2000;

  async read(all: boolean, show?: (state: PanelState) => void): Promise<PanelState> {
    const hub = await this.hub.hub();
    const connection = isLostHub(hub) && { isConnected: false };
    if (hub.groupsEnabled) {
      const { found: groups, failure } = await this.hub.read(tail`groups`, AjaxGroups);
      return {
        ...connection,
        isIncomplete: !!failure,
        areas: groups.map(({ id, groupName, state }) => ({ id, name: groupName, state: stateOfGroup(state ?? '', hub.state) })),
        isNightModeOn: isNightModeOn(hub.state),
      };
    }
    const state = (): PanelState => ({ ...connection, areas: [{ id: HUB, name: '', state: stateOfHub(hub.state) }], rooms: this.rooms ?? 'unknown' });
    if (all || !this.rooms) {
      const timer = setTimeout(() => show?.(state()), PROMPT);
      const reading = this.hub.rooms().finally(() => clearTimeout(timer));
      const rooms = await reading.catch(() => undefined); // the home can be disarmed without them
      this.rooms = rooms?.found.map(({ id, roomName }) => ({ id, name: roomName })) ?? this.rooms;
    }
    return state();
  }

  async send({ id }: Area, order: Order): Promise<void> {
    const state = order === 'stay' ? 'NIGHT_MODE_ON' : order === 'arm' ? 'ARM' : id === NIGHT ? 'NIGHT_MODE_OFF' : 'DISARM';
    const isForAll = id === HUB || id === NIGHT;
    await this.hub.order('setStateAjax', { state, ...(!isForAll && { groupId: id }) });
  }

  /** Only in general words: where the hub's cloud gave a reason, people have read that already. */
  explain(error: unknown): Explanation {
    return { text: isOffline(error) ? 'FAILED_CONNECT' : 'SOMETHING_WRONG', duration: 2000 };
  }
}
