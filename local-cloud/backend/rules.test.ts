import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Clock } from '../clock.ts';
import { documentsOfHome } from '../home/documents.ts';
import { StoreError } from './documents.ts';
import { Firestore } from './firestore.ts';
import { RULES } from './rules.ts';
import { fieldsOf, type Data } from './values.ts';

const ROOT = 'projects/p/databases/(default)/documents';
const DAY = 24 * 3600_000;

/** A fresh home for each try. */
class Try {
  readonly clock = new Clock();
  readonly store = new Firestore({ projectId: 'p', clock: this.clock, rules: RULES });
  readonly user;

  constructor(name: string) {
    this.user = name ? { sub: name, email: `${name}@example.com` } : null;
    this.store.replaceAll(documentsOfHome(this.clock));
  }

  get(path: string): void {
    this.store.read({ targetId: 0, documents: { documents: [`${ROOT}/${path}`] } }, this.user);
  }

  /** Everything in the collection, or the records with this value. */
  list(collection: string, field?: string, value?: string): void {
    const where = field ? { fieldFilter: { op: 'EQUAL', field: { fieldPath: field }, value: { stringValue: value } } } : undefined;
    this.store.read({ targetId: 0, query: { parent: ROOT, structuredQuery: { from: [{ collectionId: collection }], where } } }, this.user);
  }

  set(path: string, data: Data): void {
    this.store.commit([{ update: { name: `${ROOT}/${path}`, fields: fieldsOf(data) } }], this.user);
  }

  join(system: string, email: string): void {
    const users = this.store.get(`Systems/${system}`)!['users'] as Data[];
    this.store.set(`Systems/${system}`, {
      ...this.store.get(`Systems/${system}`),
      users: users.map(user => (user['email'] === email ? { ...user, emailStatus: 'Active' } : user)),
    });
  }

  change(path: string, data: Data): void {
    this.set(path, { ...this.store.get(path), ...data });
  }
}

const ACCOUNT_OF_ANNA = ['Authentications_v2', 'email', 'anna@example.com'] as const;
const token = { email: 'kari@example.com', tokens: ['t'] };
const entry = { title: 'USER_LOGIN', uid: null };

const TABLE: [who: string, may: boolean, what: string, act: (home: Try) => void][] = [
  ['anna', true, 'find their own account record', home => home.list(...ACCOUNT_OF_ANNA)],
  ['anna', true, 'look for an account record that is missing', home => home.list('Authentications_v2', 'email', 'new@example.com')],
  ['anna', false, "read somebody else's account record", home => home.list('Authentications_v2', 'email', 'jonas@example.com')],
  ['anna', false, "write somebody else's account record", home => home.change('Authentications_v2/jonas', { firstname: 'X' })],
  ['', false, 'look for an account record', home => home.list('Authentications_v2', 'email', 'new@example.com')],
  ['new', true, 'create their account record', home => home.set('Authentications_v2/new', { uid: 'new', email: 'new@example.com' })],
  ['new', false, "create one under somebody else's address", home => home.set('Authentications_v2/new', { uid: 'new', email: 'anna@example.com' })],
  ['new', false, 'create a record for somebody else', home => home.set('Authentications_v2/other', { uid: 'other' })],
  ['kari', true, "read the hub owner's record while invited", home => home.list(...ACCOUNT_OF_ANNA)],
  ['kari', false, 'do so when the invitation has run out', home => (home.clock.forward(8 * DAY), home.list(...ACCOUNT_OF_ANNA))],
  ['kari', false, 'do so when only invited to systems without a hub', home => (home.store.set('Invitations/flat', null), home.list(...ACCOUNT_OF_ANNA))],
  ['kari', false, 'do so after joining', home => (home.join('flat', 'kari@example.com'), home.list(...ACCOUNT_OF_ANNA))],

  ['anna', true, 'find their customer record', home => home.list('Customers', 'cEmail', 'anna@example.com')],
  ['kari', false, "find somebody else's customer record", home => home.list('Customers', 'cEmail', 'anna@example.com')],
  ['anna', false, 'write a customer record', home => home.change('Customers/anna', { name: 'X' })],
  ['kari', true, 'write their push tokens', home => home.set('FCM_tokens/1', token)],
  ['anna', false, "write somebody else's push tokens", home => home.set('FCM_tokens/1', token)],

  ['kari', true, 'find a system by its MAC', home => home.list('Systems', 'mac', '00:1D:94:06:1A:02')],
  ['kari', false, 'look through all systems', home => home.list('Systems')],
  ['', false, 'find a system', home => home.list('Systems', 'id', 'home')],
  ['jonas', true, 'change the members of their system', home => home.change('Systems/home', { users: [], activeUsers: [] })],
  ['kari', true, 'join a system they are invited to', home => home.change('Systems/cabin', { activeUsers: ['kari@example.com'], oIds: [] })],
  ['kari', false, 'join a system they are not invited to', home => home.change('Systems/harbour', { activeUsers: ['kari@example.com'] })],
  ['anna', false, 'change the contract', home => home.change('Systems/old-shop', { contractState: 'Accepted' })],
  ['anna', false, 'delete a system', home => void home.store.commit([{ delete: `${ROOT}/Systems/home` }], home.user)],
  ['kari', true, 'find an invitation by its PIN', home => home.list('Invitations', 'pin', '100001')],
  ['kari', false, 'look through all invitations', home => home.list('Invitations')],

  ['', true, 'add to the log', home => home.set('SystemLog/1', entry)],
  ['', true, 'add the same entry again', home => (home.set('SystemLog/1', entry), home.set('SystemLog/1', entry))],
  ['', false, 'change an entry', home => (home.set('SystemLog/1', entry), home.set('SystemLog/1', { ...entry, title: 'X' }))],
  ['anna', false, 'read the log', home => (home.store.set('SystemLog/1', entry), home.get('SystemLog/1'))],
  ['anna', false, 'write into an unknown collection', home => home.set('Anything/1', entry)],
];

for (const [who, may, what, act] of TABLE) {
  test(`${who || 'somebody signed out'} may ${may ? '' : 'not '}${what}`, () => {
    const home = new Try(who);
    if (may) act(home);
    else
      assert.throws(
        () => act(home),
        (error: unknown) => error instanceof StoreError && error.status === 'PERMISSION_DENIED',
      );
  });
}
