import type { NexaNode } from './nexa-records.ts';
import { stateOf, type NodeState } from './node-state.ts';
import { ALL_ROOMS, NO_ROOM, sectionsOf, selectedRoom } from './rooms.ts';

const time = '2026-03-14T18:42:00Z';
const node = (readings: Record<string, unknown>, more: Partial<NexaNode> = {}): NexaNode => ({
  ...{ id: '1', name: 'X', type: 'ZWave', roomId: '1', hideInApp: false, tags: [] },
  capabilities: Object.keys(readings),
  lastEvents: Object.fromEntries(Object.entries(readings).flatMap(([name, value]) => (value === undefined ? [] : [[name, { value, time }]]))),
  ...more,
});

const plug = { icon: 'power', iconColor: 'success' } as const;
const lamp = { icon: 'bulb', iconColor: 'warning' } as const;

it.each<[what: string, node: NexaNode, state: NodeState]>([
  ['a plug that is on', node({ switchBinary: true, power: 840 }, { tags: ['plug', 'tv2'] }), { ...plug, value: true, power: 840 }],
  ['a switch without a report', node({ switchBinary: undefined }), { ...plug, value: 'UNKNOWN' }],
  ['a dimmer', node({ switchBinary: true, switchLevel: 0.559 }, { tags: ['gaming', 'light'] }), { ...lamp, value: true, switchLevelValue: 55 }],
  ['a level that floats', node({ switchLevel: 0.57 }, { tags: ['light'] }), { ...lamp, switchLevelValue: 57 }],
  ['a dimmer without a report', node({ switchLevel: undefined, color: '#FFBF00' }, { tags: ['light'] }), { ...lamp, value: 'UNKNOWN', color: '#FFBF00' }],
  ['frost', node({ temperature: 0, battery: 15 }), { value: 0, batteryValue: 15 }],
  ['a thermometer without a report', node({ temperature: undefined }), { value: 'UNKNOWN' }],
  ['an open door', node({ notificationContact: false, temperature: 21 }), { value: 'OPEN' }],
  ['a leak', node({ notificationWater: true, notificationButton: false }), { value: 'WATER_DETECTED_UPPERCASE' }],
  ['a water sensor that says neither', node({ notificationWater: null }), { value: 'UNKNOWN' }],
  ['a button at rest', node({ notificationPushButton: true }), { value: 'BUTTON_UNTOUCHED' }],
  ['a device that can do nothing', node({}), { value: 'UNKNOWN' }],
])('%s', (_, device, state) => {
  const { lastEventTime, ...shown } = stateOf(device);
  expect(shown).toEqual(state);
  if (state.value !== 'UNKNOWN') expect(lastEventTime).toEqual(new Date(time));
});

describe('rooms', () => {
  const rooms = ['1', '2'].map(id => ({ id, name: `Room ${id}` }));
  const nodes = [
    node({}, { id: 'lamp' }),
    node({}, { id: 'hidden', roomId: '2', hideInApp: true }),
    node({}, { id: 'loose', roomId: '0' }),
    node({}, { id: 'hideki', roomId: '', type: 'Hideki' }),
  ];
  const shown = (selected: string) => sectionsOf(selected, rooms, nodes).map(({ name, nodes, isEmpty }) => [name, nodes.map(({ id }) => id).join(), isEmpty]);

  it('show the devices that belong there', () => {
    expect(shown('1')).toEqual([[undefined, 'lamp', false]]);
    expect(shown('2')).toEqual([[undefined, '', false]]);
    expect(shown(NO_ROOM)).toEqual([[undefined, 'loose,hideki', false]]);
    expect(shown(ALL_ROOMS)).toEqual([
      ['Room 1', 'lamp', false],
      ['Room 2', '', false],
      [undefined, 'loose', false],
    ]);
    expect(sectionsOf('2', rooms, []).map(({ isEmpty }) => isEmpty)).toEqual([true]);
  });

  it('are selected as before, while they are there', () => {
    expect([null, '2', '9', NO_ROOM].map(chosen => selectedRoom(chosen, rooms))).toEqual(['1', '2', ALL_ROOMS, NO_ROOM]);
    expect(selectedRoom(null, [])).toBe(NO_ROOM);
  });
});
