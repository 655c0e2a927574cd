// The engine behind the homes' rules. Only rules that run by the clock are carried out here, and of their conditions only times: what
// devices tell, it doesn't hear. A rule does only what its author may do at that moment; otherwise it is switched off, so that nobody
// relies on it.
import { scheduled } from '#pages/automation/next-run';
import { Schedule } from '#pages/automation/rule';
import { DateTime } from 'luxon';
import { isMember, usersOf } from '../backend/system-rules.ts';
import type { Data } from '../backend/values.ts';
import { refuse, type Service, type Surroundings } from '../service.ts';
import { VENDORS, type Author } from './orders.ts';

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
    const orders = rule.event.params.actions.map(order => author && prepare(panelId, order, author));
    const isAllowed = orders.every(order => !!order);
    if (isAllowed && rule.conditions.all.every(test => holds(test, now))) for (const carryOut of orders) carryOut();
    documents.set(path, { ...rule, disabled: !isAllowed, trigger: scheduled(Schedule.parse(rule.trigger), now) });
  };

  /** Missing when they have left the home. */
  const authorOf = (serial: string, uid: string): Author | undefined => {
    const { email } = auth.accounts.get(uid) ?? {};
    const system = documents.list('Systems').find(({ serialNumber }) => serialNumber === serial);
    if (!email || !system || !isMember({ user: { sub: uid, email } }, system)) return undefined;
    return { email, partitions: usersOf(system).find(entry => entry['email'] === email)?.['partitions'] as number[] | undefined };
  };

  const prepare = (panelId: string, { type, function: name, deviceId }: Order, author: Author) => {
    const [vendor, prepareAt] = VENDORS[type] ?? [];
    if (!vendor) return () => undefined;
    const cloud = surroundings.service(vendor);
    const carryOut = prepareAt!(cloud.state as never, panelId, name, String(deviceId), author);
    return (
      carryOut &&
      (() => {
        carryOut();
        cloud.changed?.();
      })
    );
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
