import type { SystemRecord } from './records.ts';
import { asStored, readerOf } from './collections.ts';

type Fields = Record<string, unknown>;
const ODD = [null, undefined, 7, 'odd', false, {}, [], [null], [{ id: null }]];

const SYSTEM = {
  serialNumber: 'C4B1N0',
  contractState: 'Accepted',
  users: [{ email: 'anna@example.com', emailStatus: 'Active', owner: true, userSlot: 0, partitions: [0, 1] }],
  activeUsers: ['anna@example.com'],
  location: { latitude: 59.9, longitude: 10.7 },
  nexa: null,
  addedByOthers: { since: 2026 },
};
const PUSH = { email: 'anna@example.com', tokens: ['phone'], panels: ['C4B1N0'], notifications: [{ mac: 'C4B1N0', groups: ['sia_events'] }] };
const SWITCH = { id: '1', zwif_switch_get_passiv: { switch: { state: '255', utime: '17' } } };
const RECORDS: [collection: string, record: Fields][] = [
  ['Systems', SYSTEM],
  ['Authentications_v2', { uid: 'anna', email: 'anna@example.com', active: true, provider: ['password'], tycoPassword: 'encrypted' }],
  ['Invitations', { email: 'kari@example.com', pin: '100001', expired: '2027-01-01T00:00:00.000Z', slotId: 3 }],
  ['FCM_tokens', PUSH],
  [
    'Messages',
    { customers: ['anna@example.com'], state: 'sent', date: { added: '2027-01-01' }, message: 'Hello', parent: { type: 'distributor', id: 'north' } },
  ],
  ['DahuaDevices', { panel: 'C4B1N0', devices: ['7A0C1LIV0001'] }],
  ['AssistanceSessions', { id: 'call', roomId: 'home', active: true }],
  ['ChatMessages', { id: 'm', type: 'alert', seenBy: ['Anna'] }],
  ['ChatRooms', { id: 'home', roomName: 'Home', participants: ['anna@example.com'] }],
  ['ChatPredefinedMessages', { email: 'anna@example.com', messages: ['On my way'] }],
  ['Locations', { sessionId: 'call', latitude: 59.9, longitude: 10.7, rotation: 90 }],
  ['Customers', { id: 'anna', cEmail: 'anna@example.com' }],
  ['Distributors', { id: 'north', name: 'North Alarm', ipmp: { address: 'pm9.example.com' } }],
  ['DahuaSnapshots', { id: 'snapshot', panel: 'C4B1N0', deviceId: '7A0C1LIV0001', channelId: '0' }],
  ['ZwaveData/gw-C4B1N0/devices', { name: 'Lamp', data: { id: 7, endpoints: [{ interfaces: { SWITCH_BINARY: SWITCH } }] } }],
  ['ZwaveData/gw-C4B1N0/events', { id: 'event', data: { status: 'success', device_id: 7, request: { data: { value: 255 } } } }],
  ['AutomationRules/C4B1N0/Users/anna/Rules', { trigger: { type: 'schedule' } }],
];

/** The record, once for each of its members and each odd value in its place, and once without it; also in its entries. */
function oddOnes(record: Fields): Fields[] {
  return Object.entries(record).flatMap(([name, value]) => {
    const [inner] = [value].flat();
    const inside = inner && typeof inner === 'object' ? oddOnes(inner as Fields).map(odd => (Array.isArray(value) ? [odd] : odd)) : [];
    const { [name]: _, ...without } = record;
    return [without, ...[...ODD, ...inside].map(odd => ({ ...record, [name]: odd }))];
  });
}

it.each(RECORDS)('whatever others have written into %s can be read, and goes back as it came but for what was changed', async (collection, record) => {
  const read = await readerOf(collection);
  for (const odd of [record, ...oddOnes(record)]) {
    const found = read(odd) as Fields;
    expect(asStored({ ...found })).toEqual(odd);
    expect(asStored({ ...found, lastUpdated: 'now' })).toEqual({ ...odd, lastUpdated: 'now' });
  }
});

it('a member is changed among others that nobody understands', async () => {
  const anna = { email: 'anna@example.com', areas: 'all', userCode: 1234 };
  const users = [null, { email: null, owner: 'perhaps' }, anna];
  const system = (await readerOf('Systems'))({ users, activeUsers: [null, 'anna@example.com'], vendorName: 7 }) as SystemRecord;
  const [first, second, own] = system.users!;
  expect([first!.email, second!.owner, own!.userCode, own!.areas]).toEqual(['', undefined, '1234', undefined]);
  const changed = { ...system, users: [first, second, { ...own, panelName: 'Home' }], activeUsers: [...system.activeUsers!, 'kari@example.com'] };
  expect(asStored(changed)).toEqual({
    users: [null, users[1], { ...anna, panelName: 'Home' }],
    activeUsers: [null, 'anna@example.com', 'kari@example.com'],
    vendorName: 7,
  });
});
