// What the orders of a rule do at the vendors, as if their author gave them there.
import { mayOrder as mayOrderArea } from '../crow/areas.ts';
import type { CrowState } from '../crow/state.ts';
import { mayOrder as mayOrderHub } from '../hub/arming.ts';
import type { HubState } from '../hub/state.ts';
import { numberOf } from '../powermanage/security.ts';
import type { State as PowerManageState } from '../powermanage/state.ts';

export interface Author {
  email: string;
  /** Of a PowerManage panel, counted from 0. Missing: all. */
  partitions: readonly number[] | undefined;
}

/** Answers with what carries the order out; with nothing when the author may not give it. */
type Prepare = (state: never, panelId: string, name: string, deviceId: string, author: Author) => (() => void) | undefined;

const nothing = () => undefined;

export const VENDORS: Record<string, [service: string, prepare: Prepare]> = {
  CROW: [
    'crow',
    ({ panels, panel_users }: CrowState, mac, name, id, { email }) => {
      const { outputs, areas, users } = panels[mac]!;
      const user = users[Object.values(panel_users).find(binding => binding.account === email && binding.mac === mac)?.user ?? ''];
      if (!user) return undefined;
      const output = name.startsWith('SWITCH_') && outputs[id];
      if (output) return () => void (output.state = name === 'SWITCH_ON');
      const [area, order] = [areas[id], ({ ARM: 'arm', STAY: 'stay', DISARM: 'disarm' } as const)[name]];
      if (!area || !order) return nothing;
      if (!mayOrderArea(user, Number(id), order, area)) return undefined;
      return () => {
        if (order === 'disarm') area.state = 'disarmed';
        if (order === 'arm' && area.state !== 'armed') area.state = 'arm in progress';
        if (order === 'stay' && area.state !== 'stay_armed') area.state = 'stay arm in progress';
      };
    },
  ],
  TYCO_SIA: [
    'powermanage',
    ({ panels }: PowerManageState, serial, name, id, { partitions }) => {
      const target = ({ PARTITION_ARM: 'AWAY', PARTITION_STAY: 'HOME', PARTITION_DISARM: 'DISARM' } as const)[name];
      if (!target) return nothing;
      const meant = Object.values(panels[serial]!.partitions).filter(partition => id === '-1' || String(partition.id) === id);
      if (partitions && !meant.every(partition => partitions.includes(numberOf(partition) - 1))) return undefined;
      return () => {
        for (const partition of meant) if (partition.state !== target) partition.state = target === 'DISARM' ? target : `EXITDELAY_${target}`;
      };
    },
  ],
  AJAX: [
    'hub',
    ({ hubs, accounts }: HubState, hubId, name, id, { email }) => {
      const hub = hubs[hubId]!;
      const group = hub.groups[id];
      const member = Object.values(hub.users).find(user => accounts[user.id]?.login === email);
      if (!member) return undefined;
      if (!['ARM', 'DISARM', 'NIGHT_MODE_ON', 'NIGHT_MODE_OFF'].includes(name)) return nothing;
      if (!mayOrderHub(member, name, group)) return undefined;
      return () => {
        if (name.startsWith('NIGHT_MODE')) hub.nightMode = name === 'NIGHT_MODE_ON';
        else if (group) group.state = name === 'ARM' ? 'ARMED' : 'DISARMED';
        else if (id === hubId) hub.armed = name === 'ARM';
      };
    },
  ],
};
