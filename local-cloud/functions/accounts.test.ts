/*
 * Sends requests to the account functions in-process and checks both the replies and what they
 * leave behind in the documents, the outbox and the accounts. Requests go through `call`, which
 * makes a token for the named account and hands the request straight to the functions service. The
 * cloud is shared, so it is reset before each test; that is why a test may overwrite documents or
 * delete an account without upsetting the next one.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { newSession } from '../backend/tokens.ts';
import { Cloud, portsFrom } from '../cloud.ts';

const cloud = new Cloud(portsFrom(0, 0));
beforeEach(() => cloud.reset());

/**
 * Without a `uid` the authorization header is undefined, so the function sees somebody who is not
 * signed in. A given `uid` has to belong to an existing account. A reply that names no status
 * counts as 200.
 */
async function call(name: string, body: object, uid?: string) {
  const idToken = uid && (newSession(cloud.backend.auth.accounts.get(uid)!, 'password') as { idToken: string }).idToken;
  const headers = { authorization: idToken && `Bearer ${idToken}` };
  const reply = await cloud.service('functions').handle({ method: 'POST', host: '', path: `/${name}`, query: new URLSearchParams(), headers, body });
  return { status: reply.status ?? 200, body: reply.body };
}

test('getLoginData tells how an address can sign in', async () => {
  const ways = async (email: string) => (await call('getLoginData', { email, action: 'LOGIN_DATA' })).body;
  // The capitals matter: the address is lower-cased before the account is looked up.
  assert.deepEqual(await ways('Anna@Example.com'), { data: { provider: ['password'], isEmployee: false } });
  assert.deepEqual(await ways('jonas@example.com'), { data: { provider: ['password', 'google.com'], isEmployee: false } });
  assert.deepEqual(await ways('ingrid@example.com'), { data: { provider: [], isEmployee: false } }, 'a backend user without an account record');
  assert.deepEqual(await ways('erik@example.com'), { data: { provider: [], isEmployee: true } });
  assert.deepEqual(await ways('nobody@example.com'), {});
});

test("getLoginData finds the server of the older app's users", async () => {
  const server = (email: string) => call('getLoginData', { email, action: 'DIST_BY_EMAIL' });
  assert.deepEqual(await server('olav@example.com'), { status: 200, body: { data: 'pm9.example.com' } });
  assert.deepEqual(await server('anna@example.com'), { status: 404, body: { error: 'USER_NOT_FOUND' } });
  // The new document has no `ipmp`, so the distributor is still found by its name but has no
  // address. With null in its place, further down, the name is not found either.
  cloud.backend.documents.set('Distributors/north', { name: 'North Alarm' });
  assert.deepEqual((await server('olav@example.com')).body, { error: 'DISTRIBUTOR_HAS_NO_ADDRESS' });
  cloud.backend.documents.set('Distributors/north', null);
  assert.deepEqual((await server('olav@example.com')).body, { error: 'DISTRIBUTOR_NOT_FOUND' });
});

test('passwordReminder sends a mail to people with an account only', async () => {
  // A null `appName` must not end up as the text "null"; the function falls back to 'accounts'.
  assert.match(JSON.stringify(await call('passwordReminder', { email: 'anna@example.com', appName: null })), /created/);
  assert.doesNotMatch(JSON.stringify(await call('passwordReminder', { email: 'nobody@example.com' })), /created/);
  assert.deepEqual(
    cloud.outbox.map(({ to }) => to),
    ['anna@example.com'],
  );
});

test('claims and deletion are for the own account, and nobody makes themselves an employee', async () => {
  const { accounts } = cloud.backend.auth;
  const claims = { appV: '3.0.0' };
  assert.equal((await call('webAuthClaim', { uid: 'anna', claims }, 'jonas')).status, 403);
  assert.equal((await call('webAuthClaim', { uid: 'anna', claims })).status, 403);
  // One claim besides `appV` is enough to have the whole request refused, even for the own
  // account.
  assert.equal((await call('webAuthClaim', { uid: 'anna', claims: { ...claims, isEmployee: true } }, 'anna')).status, 400);
  assert.equal((await call('webAuthClaim', { uid: 'anna', claims }, 'anna')).status, 200);
  assert.deepEqual(accounts.get('anna')?.customClaims, claims);
  assert.equal((await call('deleteUser', { uid: 'anna' }, 'jonas')).status, 403);
  assert.equal((await call('deleteUser', { uid: 'jonas' }, 'jonas')).status, 200);
  assert.deepEqual([accounts.has('anna'), accounts.has('jonas')], [true, false]);
});
