// The engine behind the homes' rules. Only rules that run by the clock are carried out here, and of their conditions only times: what
// devices tell, it doesn't hear. A rule does what its author may do at that moment, as if they gave the order themselves.
import { scheduled } from '#pages/automation/next-run';
import { Schedule } from '#pages/automation/rule';
import { DateTime } from 'luxon';
import { isMember, usersOf } from '../backend/system-rules.ts';
import type { Data } from '../backend/values.ts';
import { mayOrder as mayOrderArea } from '../crow/areas.ts';
import type { CrowState } from '../crow/state.ts';
import { mayOrder as mayOrderHub } from '../hub/arming.ts';
import type { HubState } from '../hub/state.ts';
import type { State as PowerManageState } from '../powermanage/state.ts';
import { numberOf } from '../powermanage/security.ts';
import { refuse, type Service, type Surroundings } from '../service.ts';

interface Rule extends Data {
  disabled: boolean;
  trigger: Data;
  conditions: { all: Test[]; type?: string };
  event: { params: { actions: Order[] } };
}
interface Test {
  fact: string;
  operator: string;
  value: unknown;
}
interface Order {
  type: string;
  function: string;
  deviceId: string | number;
}

export function automation(surroundings: Surroundings): Service {
  const { clock } = surroundings;
  const { auth, documents } = surroundings.backend;
  const planned = new Map<string, () => void>();

  const plan = (path: string, rule: Rule | undefined) => {
    planned.get(path)?.();
    planned.delete(path);
    const trigger = Schedule.safeParse(rule?.trigger).data;
    if (!rule || !trigger || rule.disabled || !['SCHEDULE', undefined].includes(rule.conditions.type)) return;
    const due = Date.parse(String(trigger.nextDate));
    if (due > clock.now())
      planned.set(
        path,
        clock.after(due - clock.now(), () => run(path, due)),
      ); // what has passed was never meant
  };

  const run = (path: string, due: number) => {
    const rule = documents.get(path) as Rule;
    const now = new Date(Math.max(due, clock.now()));
    const [, panelId, , uid] = path.split('/') as [string, string, string, string];
    const author = authorOf(panelId, uid);
    if (author && rule.conditions.all.every(test => holds(test, now))) for (const order of rule.event.params.actions) carryOut(panelId, order, author);
    documents.set(path, { ...rule, trigger: scheduled(Schedule.parse(rule.trigger), now) });
  };

  /** Missing when they have left the home. */
  const authorOf = (serial: string, uid: string): Author | undefined => {
    const { email } = auth.accounts.get(uid) ?? {};
    const system = documents.list('Systems').find(({ serialNumber }) => serialNumber === serial);
    if (!email || !system || !isMember({ user: { sub: uid, email } }, system)) return undefined;
    return { email, partitions: usersOf(system).find(entry => entry['email'] === email)?.['partitions'] as number[] | undefined };
  };

  const carryOut = (panelId: string, { type, function: name, deviceId }: Order, author: Author) => {
    const [vendor, act] = VENDORS[type] ?? [];
    if (!vendor) return;
    const cloud = surroundings.service(vendor);
    act!(cloud.state as never, panelId, name, String(deviceId), author);
    cloud.changed?.();
  };

  const follow = (path: string, document: Data | undefined) => {
    if (/^AutomationRules\/[^/]+\/Users\/[^/]+\/Rules\//.test(path)) plan(path, document as Rule | undefined);
  };
  for (const [path, document] of Object.entries(documents.all())) follow(path, document);
  documents.followers.add(follow);

  return { name: 'automation', hosts: [], state: {}, handle: () => refuse(404, { error: 'The engine answers nobody' }) };
}

/** Facts name what they tell and a time zone: "TIMENOW_Europe/Oslo". */
function holds({ fact, operator, value }: Test, now: Date): boolean {
  const [, what, zone] = /^(TIMENOW|DAYNOW)_(.*)$/.exec(fact)!;
  const there = DateTime.fromJSDate(now, { zone });
  if (what === 'DAYNOW') return operator === 'in' && (value as number[]).includes(there.weekday % 7);
  const time = there.toFormat('HH:mm');
  return operator === 'lessThan' ? time < String(value) : operator === 'greaterThanInclusive' && time >= String(value);
}

interface Author {
  email: string;
  /** Of a PowerManage panel, counted from 0. Missing: all. */
  partitions: readonly number[] | undefined;
}

type Act = (state: never, panelId: string, name: string, deviceId: string, author: Author) => void;

/** As if it had happened in the home. */
const VENDORS: Record<string, [service: string, act: Act]> = {
  CROW: [
    'crow',
    ({ panels, panel_users }: CrowState, mac, name, id, { email }) => {
      const { outputs, areas, users } = panels[mac]!;
      const user = users[Object.values(panel_users).find(binding => binding.account === email && binding.mac === mac)?.user ?? ''];
      if (!user) return;
      if (name.startsWith('SWITCH_') && outputs[id]) outputs[id].state = name === 'SWITCH_ON';
      const [area, order] = [areas[id], ({ ARM: 'arm', STAY: 'stay', DISARM: 'disarm' } as const)[name]];
      if (!area || !order || !mayOrderArea(user, Number(id), order, area)) return;
      if (order === 'disarm') area.state = 'disarmed';
      if (order === 'arm' && area.state !== 'armed') area.state = 'arm in progress';
      if (order === 'stay' && area.state !== 'stay_armed') area.state = 'stay arm in progress';
    },
  ],
  TYCO_SIA: [
    'powermanage',
    ({ panels }: PowerManageState, serial, name, id, author) => {
      const target = ({ PARTITION_ARM: 'AWAY', PARTITION_STAY: 'HOME', PARTITION_DISARM: 'DISARM' } as const)[name];
      for (const partition of Object.values(panels[serial]!.partitions)) {
        if (!target || (id !== '-1' && String(partition.id) !== id) || partition.state === target) continue;
        if (author.partitions?.includes(numberOf(partition) - 1) === false) continue;
        partition.state = target === 'DISARM' ? target : `EXITDELAY_${target}`;
      }
    },
  ],
  AJAX: [
    'hub',
    ({ hubs, accounts }: HubState, hubId, name, id, { email }) => {
      const hub = hubs[hubId]!;
      const group = hub.groups[id];
      const member = Object.values(hub.users).find(user => accounts[user.id]?.login === email);
      if (!['ARM', 'DISARM', 'NIGHT_MODE_ON', 'NIGHT_MODE_OFF'].includes(name) || !member || !mayOrderHub(member, name, group)) return;
      if (name.startsWith('NIGHT_MODE')) hub.nightMode = name === 'NIGHT_MODE_ON';
      else if (group) group.state = name === 'ARM' ? 'ARMED' : 'DISARMED';
      else if (id === hubId) hub.armed = name === 'ARM';
    },
  ],
};
