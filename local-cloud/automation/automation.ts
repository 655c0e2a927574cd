// The engine behind the homes' rules. It knows nothing but their documents. Only rules that run by the clock are carried out here, and
// of their conditions only times: what devices tell, it doesn't hear.
import { scheduled } from '#pages/automation/next-run';
import { Schedule } from '#pages/automation/rule';
import { DateTime } from 'luxon';
import type { Data } from '../backend/values.ts';
import type { CrowState } from '../crow/state.ts';
import type { HubState } from '../hub/state.ts';
import type { State as PowerManageState } from '../powermanage/state.ts';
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
  const { documents } = surroundings.backend;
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
    if (rule.conditions.all.every(test => holds(test, now))) for (const order of rule.event.params.actions) carryOut(path.split('/')[1]!, order);
    documents.set(path, { ...rule, trigger: scheduled(Schedule.parse(rule.trigger), now) });
  };

  const carryOut = (panelId: string, { type, function: name, deviceId }: Order) => {
    const [vendor, act] = VENDORS[type] ?? [];
    if (!vendor) return;
    const cloud = surroundings.service(vendor);
    act!(cloud.state as never, panelId, name, String(deviceId));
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

type Act = (state: never, panelId: string, name: string, deviceId: string) => void;

/** As if it had happened in the home. */
const VENDORS: Record<string, [service: string, act: Act]> = {
  CROW: [
    'crow',
    ({ panels }: CrowState, mac, name, id) => {
      const { outputs, areas } = panels[mac]!;
      if (name.startsWith('SWITCH_') && outputs[id]) outputs[id].state = name === 'SWITCH_ON';
      const area = areas[id];
      if (!area) return;
      if (name === 'DISARM') area.state = 'disarmed';
      if (name === 'ARM' && area.state !== 'armed') area.state = 'arm in progress';
      if (name === 'STAY' && area.state !== 'stay_armed') area.state = 'stay arm in progress';
    },
  ],
  TYCO_SIA: [
    'powermanage',
    ({ panels }: PowerManageState, serial, name, id) => {
      const target = ({ PARTITION_ARM: 'AWAY', PARTITION_STAY: 'HOME', PARTITION_DISARM: 'DISARM' } as const)[name];
      for (const partition of Object.values(panels[serial]!.partitions)) {
        if (!target || (id !== '-1' && String(partition.id) !== id) || partition.state === target) continue;
        partition.state = target === 'DISARM' ? target : `EXITDELAY_${target}`;
      }
    },
  ],
  AJAX: [
    'hub',
    ({ hubs }: HubState, hubId, name, id) => {
      const hub = hubs[hubId]!;
      const group = hub.groups[id];
      if (name.startsWith('NIGHT_MODE')) hub.nightMode = name === 'NIGHT_MODE_ON';
      if (name !== 'ARM' && name !== 'DISARM') return;
      if (group) group.state = `${name}ED`;
      else if (id === hubId) hub.armed = name === 'ARM';
    },
  ],
};
