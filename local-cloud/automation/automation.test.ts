// The engine behind the homes' rules, from a stored document to what then happens in the home.
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { scheduled } from '#pages/automation/next-run';
import { Cloud, portsFrom } from '../cloud.ts';
import type { CrowState } from '../crow/state.ts';
import { ANNA, CABIN, FLAT, HOME, JONAS, KARI, type Person } from '../home/home.ts';
import type { HubState } from '../hub/state.ts';
import type { State } from '../powermanage/state.ts';

const HOUR = 3600_000;
const EVERY_DAY = [0, 1, 2, 3, 4, 5, 6];
const cloud = new Cloud(portsFrom(8491, 8500));
const panels = () => cloud.service('crow').state as CrowState;
const light = () => panels().panels[HOME.serial]!.outputs['1']!.state;

beforeEach(() => cloud.reset());

/** Due in an hour, to the minute. */
function store({ serial, actions, by = ANNA, ...more }: { serial: string; actions: object[]; by?: Person; [field: string]: unknown }) {
  const due = new Date(cloud.clock.now() + HOUR);
  const [hours, minutes] = [due.getUTCHours(), due.getUTCMinutes()];
  const trigger = {
    type: 'schedule' as const,
    hours,
    minutes,
    days: EVERY_DAY,
    isSunrise: false,
    isSunset: false,
    latitude: 51.5,
    longitude: 0,
    timezone: 'UTC',
  };
  const path = `AutomationRules/${serial}/Users/${by.uid}/Rules/mine`;
  const rule = {
    type: 'automation',
    disabled: false,
    trigger: scheduled(trigger, new Date(cloud.clock.now())),
    conditions: { all: [] },
    event: { params: { actions } },
  };
  cloud.backend.documents.set(path, { ...rule, ...more });
  return {
    isOff: () => cloud.backend.documents.get(path)!['disabled'],
    next: () => (cloud.backend.documents.get(path)!['trigger'] as { nextDate: string }).nextDate,
    before: rule.trigger.nextDate,
  };
}
const lights = [{ type: 'CROW', function: 'SWITCH_ON', deviceId: 1 }];

test('a rule runs when its time has come, and is due again a day later', () => {
  const rule = store({ serial: HOME.serial, actions: lights });
  cloud.clock.forward(HOUR - 60_000 - (cloud.clock.now() % 60_000));
  assert.equal(light(), false);
  cloud.clock.forward(2 * 60_000);
  assert.equal(light(), true);
  assert.equal(Date.parse(rule.next()) - Date.parse(rule.before), 24 * HOUR);
});

test('outside of its time window nothing happens, nor on another day, with a device condition or when it is off', () => {
  const test = (fact: string, operator: string, value: unknown) => ({ fact: `${fact}_UTC`, operator, value });
  const window = (start: string, end: string, days = EVERY_DAY) => ({
    type: 'SCHEDULE',
    all: [test('TIMENOW', 'greaterThanInclusive', start), test('TIMENOW', 'lessThan', end), test('DAYNOW', 'in', days)],
  });
  const idle = [
    { conditions: window('00:00', '00:00') },
    { conditions: window('00:00', '24:00', []) },
    { conditions: { type: 'CROW', all: [{}] } },
    { disabled: true },
  ];
  for (const more of idle) {
    store({ serial: HOME.serial, actions: lights, ...more });
    cloud.clock.forward(1.1 * HOUR);
    assert.equal(light(), false, JSON.stringify(more));
  }
  store({ serial: HOME.serial, actions: lights, conditions: window('00:00', '24:00') });
  cloud.clock.forward(1.1 * HOUR);
  assert.equal(light(), true);
});

test('areas, partitions and groups are armed and disarmed', () => {
  store({ serial: HOME.serial, actions: [{ type: 'CROW', function: 'ARM', deviceId: 0 }] });
  store({ serial: CABIN.serial, actions: [{ type: 'TYCO_SIA', function: 'PARTITION_STAY', deviceId: 1 }] });
  store({ serial: FLAT.serial, actions: [{ type: 'AJAX', function: 'ARM', deviceId: '00000001' }] });
  cloud.clock.forward(1.1 * HOUR);
  const states = [
    panels().panels[HOME.serial]!.areas['0']!.state,
    (cloud.service('powermanage').state as State).panels[CABIN.serial]!.partitions['1']!.state,
    (cloud.service('hub').state as HubState).hubs[FLAT.serial]!.groups['00000001']!.state,
  ];
  assert.deepEqual(states, ['armed', 'HOME', 'ARMED']);
});

test('a rule does nothing that its author may not do, or not any more, and is switched off', () => {
  const hub = (cloud.service('hub').state as HubState).hubs[FLAT.serial]!;
  const group = hub.groups['00000001']!;
  const [area, user] = [panels().panels[HOME.serial]!.areas['0']!, panels().panels[HOME.serial]!.users['2']!];
  const run = () => {
    Object.assign(group, { state: 'ARMED' });
    Object.assign(area, { state: 'armed' });
    const rule = store({ serial: FLAT.serial, by: JONAS, actions: [{ type: 'AJAX', function: 'DISARM', deviceId: group.id }] });
    store({ serial: HOME.serial, by: JONAS, actions: [{ type: 'CROW', function: 'DISARM', deviceId: 0 }] });
    store({ serial: CABIN.serial, by: KARI, actions: [{ type: 'TYCO_SIA', function: 'PARTITION_ARM', deviceId: 1 }] });
    cloud.clock.forward(1.1 * HOUR);
    return [group.state, area.state, rule.isOff()];
  };
  assert.deepEqual(run(), ['DISARMED', 'disarmed', false]);

  const { permissions } = hub.users[JONAS.uid]!;
  hub.users[JONAS.uid]!.permissions = permissions.filter(right => right !== 'DISARM');
  user.disarm = false;
  assert.deepEqual(run(), ['ARMED', 'armed', true]);

  Object.assign(hub.users[JONAS.uid]!, { permissions });
  user.disarm = true;
  for (const { id } of [FLAT, HOME]) {
    const system = cloud.backend.documents.get(`Systems/${id}`)!;
    const isOther = (entry: unknown) => !JSON.stringify(entry).includes(JONAS.email);
    const [users, activeUsers] = [system['users'], system['activeUsers']].map(list => (list as unknown[]).filter(isOther));
    cloud.backend.documents.set(`Systems/${id}`, { ...system, users, activeUsers });
  }
  assert.deepEqual(run(), ['ARMED', 'armed', true]);
  assert.equal((cloud.service('powermanage').state as State).panels[CABIN.serial]!.partitions['1']!.state, 'DISARM', 'Kari is only invited');
});
