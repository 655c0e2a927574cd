import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import type { Data } from '../backend/values.ts';
import { Cloud, portsFrom } from '../cloud.ts';

const DAY = 24 * 3600_000;
const NORA = { email: 'nora@example.com', owner: false, userCode: '4321', userSlot: 3, partitions: [0] };

const cloud = new Cloud(portsFrom(0, 0)); // never listens
const { documents } = cloud.backend;
beforeEach(() => cloud.reset());

const usersOf = (id: string) => documents.get(`Systems/${id}`)!['users'] as Data[];
const statusOf = (id: string, email: string) => usersOf(id).find(user => user['email'] === email)?.['emailStatus'];
const setUsers = (id: string, users: Data[]) => documents.set(`Systems/${id}`, { ...documents.get(`Systems/${id}`), users });
const invitationsOf = (email: string) => documents.list('Invitations').filter(invitation => invitation['email'] === email);

test('whoever was added is pending, and gets an invitation by mail one to three seconds later', () => {
  setUsers('cabin', [...usersOf('cabin'), NORA]);
  cloud.clock.forward(1000);
  assert.equal(statusOf('cabin', NORA.email), 'Pending');
  assert.deepEqual(invitationsOf(NORA.email), []);
  cloud.clock.forward(2500);
  const [{ pin, token, expired, ...invitation }] = invitationsOf(NORA.email) as [Data];
  assert.match(String(pin), /^\d{6}$/);
  assert.ok(String(expired) > cloud.clock.iso());
  assert.deepEqual(invitation, { email: NORA.email, panelId: 'cabin', vendor: 'tyco', serialNumber: 'C4B1N0', tycoPanelId: 'C4B1N0', slotId: 3 });
  assert.deepEqual([cloud.outbox[0]!['code'], cloud.outbox[0]!['qrCode']], [pin, token]);
  assert.equal(usersOf('cabin').length, 3);
});

test('an entry that makes no sense stays as it is, and keeps nobody from being invited', () => {
  documents.set('Systems/cabin', { ...documents.get('Systems/cabin'), users: [null, {}, 7, NORA] });
  cloud.clock.forward(5000);
  assert.deepEqual(documents.get('Systems/cabin')!['users'], [null, {}, 7, { ...NORA, emailStatus: 'Pending' }]);
  assert.equal(invitationsOf(NORA.email).length, 1);
});

test('a change of the others invites nobody; who was removed and added again gets a new invitation', () => {
  setUsers(
    'cabin',
    usersOf('cabin').map(user => ({ ...user, panelName: 'X' })),
  );
  setUsers('home', [...usersOf('home'), { ...NORA, emailStatus: 'Active' }]);
  cloud.clock.forward(5000);
  assert.equal(cloud.outbox.length, 0);

  const everybody = usersOf('cabin');
  setUsers('cabin', everybody.slice(0, 1));
  cloud.clock.forward(2000);
  setUsers('cabin', everybody);
  cloud.clock.forward(5000);
  assert.equal(invitationsOf('kari@example.com').filter(({ panelId }) => panelId === 'cabin').length, 2);
});

test('an invitation that nobody used is cancelled when it runs out, unless there is a newer one', () => {
  documents.set('Invitations/newer', { ...documents.get('Invitations/home'), expired: new Date(cloud.clock.now() + 8 * DAY).toISOString() });
  cloud.clock.forward(7 * DAY + 1000);
  assert.deepEqual([statusOf('cabin', 'kari@example.com'), statusOf('home', 'kari@example.com')], ['Cancelled', 'Pending']);
  cloud.clock.forward(DAY);
  assert.equal(statusOf('home', 'kari@example.com'), 'Cancelled');
  assert.equal(statusOf('cabin', 'anna@example.com'), 'Active');
});
