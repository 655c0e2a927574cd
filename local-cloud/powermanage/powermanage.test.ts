/*
 * Drives the local cloud through the requests the app makes and checks replies, refusals and their
 * effects. `ask` fills in an address from the app's own request table and `functionCall` posts an
 * action to the cloud functions; both hand a request object straight to a service by way of
 * `call`, without a network. Each test gets a new cloud, and time moves by `cloud.clock.forward`,
 * so nothing waits. Where a test plays the house, it writes to the state directly and then calls
 * `changed`. Within a test the steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test } from 'node:test';
import { REQUESTS, type RequestName } from '#sdk/requests';
import { neededRequests } from '../needed-requests.ts';
import { unsignedToken } from '../backend/tokens.ts';
import { Cloud, portsFrom } from '../cloud.ts';
import { ANNA, CABIN, HARBOUR, JONAS, KARI, OLAV, PASSWORD, USER_CODE, WORKSHOP, type Person, type System } from '../home/home.ts';
import { CABIN_INVITATION, OLAVS_PANEL } from '../home/powermanage.ts';
import type { FormFile } from '../service.ts';
import type { PowerManage } from './powermanage.ts';
import type { Server } from './state.ts';

let cloud: Cloud;
beforeEach(() => (cloud = new Cloud(portsFrom(8351, 8360))));
// Leaves no shifted time or pending timer of this cloud to the next test.
afterEach(() => cloud.clock.reset());

/**
 * A function rather than a constant, because `cloud` is replaced before each test.
 */
const pm = () => cloud.service<PowerManage>('powermanage');

/**
 * All are optional, so that a test can leave one out and look at the refusal.
 */
interface Tokens {
  user?: string;
  session?: string;
  language?: string;
}

interface Answer {
  status: number;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- replies of many kinds
  body: any;
  /**
   * The body as JSON text, so that refusals can be matched by a pattern wherever the words stand
   * in it.
   */
  words: string;
  /**
   * Stays undefined unless the service recognises who is asking.
   */
  caller?: string;
}

async function call(service: string, method: string, address: string, headers: Record<string, string | undefined>, body?: unknown): Promise<Answer> {
  const url = new URL(address);
  // Kept in a variable because the service writes `caller` into this very object, and it is read
  // back after the reply.
  const request = {
    method,
    host: url.hostname,
    path: url.pathname,
    query: url.searchParams,
    headers,
    body: body as Record<string, string | FormFile>,
    caller: undefined,
  };
  // An unknown service name throws here instead of giving a reply.
  const reply = await cloud.services.find(({ name }) => name === service)!.handle(request);
  return { status: reply.status ?? 200, body: reply.body, words: JSON.stringify(reply.body), caller: request.caller };
}

/** As the app sends it: by the name and the address in its own table. */
function ask(name: RequestName, system: System, version: string, { user, session, language }: Tokens, body: object = {}, places: Record<string, unknown> = {}) {
  // A template is either one address for all versions or a table by version, with null where a
  // version lacks the request. Callers must not ask for those: the `!` only quiets the compiler,
  // and the replacement would throw.
  const { method, template } = REQUESTS[name] as { method: string; template: string | Record<string, string | null> };
  const address = typeof template === 'string' ? template : template[version]!;
  // `places` comes last and can override the host or the version.
  const values: Record<string, unknown> = { url: system.server!.host, apiVersion: version, ...places };
  // A place without a value ends up in the address as the word "undefined", so a test must pass
  // every place its template names.
  const filled = address.replace(/\{([^}]+)\}/g, (_, place: string) => encodeURIComponent(String(values[place])));
  return call(
    'powermanage',
    method,
    filled,
    { 'user-token': user ?? '', 'session-token': session ?? '', 'accept-language': language },
    method === 'GET' ? undefined : body,
  );
}

/**
 * Gives undefined when the sign-in is refused; the cast hides that from the caller.
 */
const signIn = async (system: System, version: string, person = ANNA, password = PASSWORD) =>
  (await ask('authenticateToTyco', system, version, {}, { email: person.email, password, app_id: 'xxxxxx' })).body.user_token as string;

/**
 * Versions above 4 know the panel by `panel_serial` and need a signed-in user; version 4.0 sends
 * the serial as `panel_web_name`.
 */
const openWith = (system: System, version: string, code: string, user?: string) =>
  ask(
    'panelLogin',
    system,
    version,
    { user },
    Number(version) > 4
      ? { panel_serial: system.serial, user_code: code, app_id: 'xxxxxx' }
      : { panel_web_name: system.serial, user_code: code, app_type: 'XXXX' },
  );

/**
 * The whole way in as ANNA: a user token first where the version has one, then a session. On 4.0
 * `user` stays undefined.
 */
async function open(system: System, version: string): Promise<Tokens> {
  const user = Number(version) > 4 ? await signIn(system, version) : undefined;
  return { user, session: (await openWith(system, version, USER_CODE, user)).body.session_token };
}

/**
 * Without a person the authorization header is undefined, which the functions answer with 401. The
 * token carries the uid and address by which they tell who is calling.
 */
const functionCall = (action: string, fields: object, person?: Person) =>
  call(
    'functions',
    'POST',
    'https://europe-west1-demo-home.functions.example.com/tycoRequests',
    { authorization: person && `Bearer ${unsignedToken({ sub: person.uid, email: person.email, session: Date.now() })}` },
    { action, ...fields },
  );

test('answers every request of the screens on each version that has an address for it', async () => {
  const names = neededRequests('PowerManage');
  // Keeps the loop below from passing with an empty or shortened list.
  assert.ok(names.length >= 30);
  // The cabin's panel starts with at least one alarm, whose number the alarm requests need.
  const alarm = Object.values(pm().state.panels[CABIN.serial]!.alarms)[0]!.event;
  // One set of values serves all templates; places that a template does not name are ignored.
  const places = { id: 3, set: true, period: 7, zones: 3, metrics: 'temperature', format: 'webm', urlEnd: 'arm_away' };
  // Requests not listed here are sent with an empty body.
  const bodies: Partial<Record<RequestName, object>> = {
    registInteractiveUser: { email: 'new@example.com' },
    resetPasswordToTyco: { email: ANNA.email },
    authenticateToTyco: { email: ANNA.email, password: PASSWORD },
    setState: { partition: 1, state: 'AWAY', options: [] },
    BypassTyco: { zone: 3, set: true },
    setPanelName: { class: 'WL_SIREN', id: 1, name: 'Loud one' },
    sendHomeAutCommand: { id: 1, value: 'Off' },
    registerEmailNotification: { mode: 5 },
    makeVideo: { camera_id: 3 },
    disabelSiren: { mode: 'all' },
    UpdatePanelNameTyco: { panel_serial: CABIN.serial, alias: 'Hytta' },
  };
  for (const version of CABIN.server!.versions) {
    for (const name of names) {
      const { template } = REQUESTS[name] as { template: string | Record<string, string | null> };
      // Skips requests that have no address on this version.
      if (typeof template !== 'string' && !template[version]) continue;
      // A new user token and session for each request, since one of the earlier ones, such as the
      // log-out, may have ended the last.
      const user = await signIn(CABIN, version);
      const session = (await openWith(CABIN, version, USER_CODE, user)).body.session_token as string;
      const isAlarm = name === 'getAlarmPreviews' || name === 'getAlarmVideo';
      // Completing a reset takes a code, so one is requested first and then read from the newest
      // mail in the outbox.
      if (name === 'resetPasswordCompleteToTyco') await ask('resetPasswordToTyco', CABIN, version, {}, { email: ANNA.email });
      // Bodies that can't be fixed beforehand or that repeat the log-in. The whole table is built
      // each time and only the entry for this name is used; others fall back to `bodies`.
      const own = {
        panelLogin: { panel_serial: CABIN.serial, panel_web_name: CABIN.serial, user_code: USER_CODE },
        resetPasswordCompleteToTyco: { reset_password_code: cloud.outbox.at(-1)?.['code'], new_password: PASSWORD },
      }[name as string];
      // Alarm requests need the event number as `id` and a camera as `id2`, where other requests
      // take device 3.
      const { status, words } = await ask(name, CABIN, version, { user, session }, own ?? bodies[name], isAlarm ? { ...places, id: alarm, id2: 3 } : places);
      assert.equal(status, 200, `${name} on ${version}: ${words}`);
    }
  }
});

test('arms after the exit delay, with the addresses and words of each version, and says who did it', async () => {
  const stateOf = async (system: System, version: string, tokens: Tokens) =>
    (await ask('getPanelStatus', system, version, tokens)).body.partitions[0].state as string;
  // One panel for each way of speaking: two of the newer versions, one of them without partitions
  // and so addressed as -1, and the old 4.0.
  for (const [system, version, partition] of [
    [CABIN, '9.0', 1],
    [HARBOUR, '8.0', -1],
    [WORKSHOP, '4.0', 1],
  ] as const) {
    const tokens = await open(system, version);
    // The state goes in the body and `urlEnd` in the address; which of them a version uses depends
    // on its template, so both must agree.
    const arm = (state: string, urlEnd: string) => ask('setState', system, version, tokens, { partition, state, options: [] }, { urlEnd });

    const { status, caller } = await arm('AWAY', 'arm_away');
    // The caller is known on 4.0 too, where no user token is sent, so it has to come from the
    // session.
    assert.deepEqual([status, caller], [200, ANNA.email]);
    assert.equal(await stateOf(system, version, tokens), 'EXITDELAY_AWAY');
    // Ten seconds are enough for the exit delay of all three panels.
    cloud.clock.forward(10_000);
    assert.equal(await stateOf(system, version, tokens), 'AWAY');
    // Events are listed oldest first, hence the last one. The language header has weights to show
    // that `nb` is still found.
    const newest = (await ask('getTycoEvents', system, version, { ...tokens, language: 'nb, en;q=0.9,*;q=0.5' })).body.at(-1);
    assert.deepEqual([newest.description, newest.appointment, newest.type_id], ['Tilkoblet', 'Anna Berg', 86]);

    // Disarmed, armed and disarmed again before time moves: the timer begun by HOME is still to
    // come and must not arm the partition when it fires.
    await arm('DISARM', 'disarm');
    await arm('HOME', 'arm_home');
    await arm('DISARM', 'disarm');
    cloud.clock.forward(10_000);
    assert.equal(await stateOf(system, version, tokens), 'DISARM', 'disarmed during the exit delay, it stays so');
  }
  const partition = pm().state.panels[CABIN.serial]!.partitions[1]!;
  // Set as if at the keypad, past the service; `changed` makes it take notice and carry the exit
  // delay on.
  partition.state = 'EXITDELAY_HOME';
  pm().changed();
  cloud.clock.forward(10_000);
  assert.equal(partition.state, 'HOME', 'begun at the keypad, it goes on, too');
  // The old version names things differently: `is_connected` for `connected`, and `partition` for
  // `id`.
  const { body } = await ask('getPanelStatus', WORKSHOP, '4.0', await open(WORKSHOP, '4.0'));
  assert.deepEqual([body.is_connected, body.partitions], [true, [{ partition: 1, state: 'DISARM', ready: true }]]);
});

test('an open window keeps the partition from arming until it is bypassed, and raises the alarm when all are away', async () => {
  const tokens = await open(CABIN, '9.0');
  const devices = pm().state.panels[CABIN.serial]!.devices;
  const arm = async () => {
    await ask('setState', CABIN, '9.0', tokens, { partition: 1, state: 'AWAY', options: [] });
    cloud.clock.forward(10_000);
    return (await ask('getPanelStatus', CABIN, '9.0', tokens)).body.partitions[0];
  };
  // The key is the device's id; its zone number, which the bypass below uses, is 5.
  devices['105']!.open = true;
  pm().changed();
  // Arming does not take hold: after the ten seconds the partition is still disarmed and reports
  // that it is not ready.
  assert.deepEqual(await arm(), { id: 1, state: 'DISARM', ready: false });
  await ask('BypassTyco', CABIN, '9.0', tokens, { zone: 5, set: true }, { id: 5, set: true });
  // The window is still open, but once bypassed it neither blocks arming nor raises the alarm.
  assert.deepEqual(await arm(), { id: 1, state: 'AWAY', ready: true });

  // The partition is now AWAY and this window is not bypassed, so going from closed to open raises
  // the alarm.
  devices['102']!.open = true;
  pm().changed();
  const [alarm] = (await ask('getAlarms', CABIN, '9.0', tokens)).body;
  // The location is the device's place name in capitals with underscores for spaces.
  assert.deepEqual([alarm.alarm_type, alarm.zone, alarm.location], ['INTRUSION', 2, 'LIVING_ROOM']);
  // Previews come from the cameras that share a partition with the window; the cabin has others,
  // such as 13, which are not among them.
  const previews = (await ask('getAlarmPreviews', CABIN, '9.0', tokens, {}, { id: alarm.evt_id })).body;
  assert.deepEqual(
    previews.map(({ camera_id }: { camera_id: number }) => camera_id),
    [3, 4],
  );
  const { path } = (await ask('getAlarmVideo', CABIN, '9.0', tokens, {}, { id: alarm.evt_id, id2: 4, format: 'mp4' })).body;
  const clip = (await call('powermanage', 'GET', `https://${CABIN.server!.host}${path}`, {})).body as Buffer;
  // An MP4 file opens with a box: four bytes of length, then its type, `ftyp`. This shows that a
  // real clip came back and not an error in JSON.
  assert.equal(clip.subarray(4, 8).toString(), 'ftyp');
});

test('refuses with the words that the app looks for', async () => {
  const user = await signIn(CABIN, '9.0');
  const session = (await openWith(CABIN, '9.0', USER_CODE, user)).body.session_token as string;
  const status = (tokens: Tokens) => ask('getPanelStatus', CABIN, '9.0', tokens);
  // The password is wrong each time, and each call counts towards the block tested further down.
  const password = (email: string, system = CABIN) => ask('authenticateToTyco', system, '8.0', {}, { email, password: 'wrong' });
  const complete = (code: string, new_password: string) => ask('resetPasswordCompleteToTyco', CABIN, '9.0', {}, { reset_password_code: code, new_password });

  assert.match((await password(ANNA.email)).words, /WrongCombination/);
  assert.match((await password(JONAS.email, HARBOUR)).words, /UserIsSuspended/);
  assert.match((await status({ session })).words, /WrongUserToken/);
  assert.match((await status({ user })).words, /SessionTokenNotFound/);
  assert.match((await status({ user: await signIn(HARBOUR, '8.0'), session })).words, /WrongUserToken/, "another server's token is worth nothing here");
  assert.match((await openWith(CABIN, '9.0', '123', user)).words, /"key":"user_code","value":"minLength:4"/);
  // A copy of the system with another serial still reaches the same server, so only the panel is
  // unknown.
  assert.match((await openWith({ ...CABIN, serial: 'FFFFFF' }, '9.0', USER_CODE, user)).words, /"key":"panel_serial","value":"incorrect"/);
  assert.match((await openWith({ ...WORKSHOP, serial: 'FFFFFF' }, '4.0', USER_CODE)).words, /UnknownWebNameError/);
  // Both faults, the wrong code and the short password, are named in a single reply.
  assert.match((await complete('000000', 'short')).words, /reset_password_code","value":"incorrect.*minLength:8/);

  // Five wrong codes are still answered as wrong; after them even the right code is refused for a
  // while.
  for (let index = 0; index < 5; index++) assert.match((await openWith(CABIN, '9.0', '9876', user)).words, /WrongUserCode/);
  assert.match((await openWith(CABIN, '9.0', USER_CODE, user)).words, /LoginTemporaryBlocked/);
  // The same for the password, which has its own words for the block.
  for (let index = 0; index < 5; index++) await password(ANNA.email);
  assert.match((await password(ANNA.email)).words, /UserTemporaryBlocked/);
  // Six minutes outlast the block, and the unchanged user token opens the panel again.
  cloud.clock.forward(6 * 60_000);
  assert.equal((await openWith(CABIN, '9.0', USER_CODE, user)).status, 200);

  pm().state.panels[CABIN.serial]!.connected = false;
  // A panel that is offline can still be read, as the status below shows, but it takes no commands
  // and its slots can't be changed.
  const offline = await ask('setState', CABIN, '9.0', { user, session }, { partition: 1, state: 'AWAY' });
  assert.deepEqual([offline.status, offline.body.error], [400, 'PanelNotConnected']);
  assert.equal((await status({ user, session })).body.connected, false);
  assert.match((await functionCall('REMOVE_USER_FROM_PANEL', { panelId: CABIN.serial, slotId: 1 }, ANNA)).words, /Failed to upload user slot configuration/);

  assert.equal((await ask('logoutFromTyco', CABIN, '9.0', { user, session })).status, 200);
  // Logging out ends the user token as well, and that is checked before the session.
  assert.match((await status({ user, session })).words, /WrongUserToken/);

  const again = await open(CABIN, '9.0');
  // Removes the whole record, not just its entries, so the service has to cope with a server that
  // has no sessions at all.
  delete (pm().state.servers[CABIN.server!.host] as Partial<Server>).sessions;
  pm().changed();
  assert.match((await status(again)).words, /SessionTokenNotFound/, 'a test ended all sessions');
});

test('an invited person registers, takes the kept slot, and opens the panel with its code', async () => {
  const server = CABIN.server!.host;
  const count = async () => (await functionCall('GET_INTERACTIVE_USER', { server, email: KARI.email })).body.data.data;
  const slot = { panelId: CABIN.serial, server, email: KARI.email, slotId: CABIN_INVITATION.slotId };
  assert.deepEqual((await functionCall('GET_SERVER_VERSIONS', { server })).body.data.rest_versions, CABIN.server!.versions);
  // Nobody is registered under this address yet; the same query gives one row after the
  // registration.
  assert.equal((await count()).count, 0);

  await ask('registInteractiveUser', CABIN, '9.0', {}, { email: KARI.email });
  assert.deepEqual(await count(), { count: 1, rows: [{ pru_email: KARI.email, pru_status: 'registered' }] });
  // The registration mails a code, and setting the first password with it signs the person in at
  // once.
  const { code, to } = cloud.outbox.at(-1)!;
  assert.equal(to, KARI.email);
  const user = (await ask('resetPasswordCompleteToTyco', CABIN, '9.0', {}, { reset_password_code: code, new_password: 'Fjordhund7' })).body
    .user_token as string;

  // The user token and the code are both right, yet the panel stays unknown to an account that is
  // not linked to it.
  assert.match((await openWith(CABIN, '9.0', CABIN_INVITATION.userCode, user)).words, /panel_serial/, 'not before she is linked');
  // In turn: no token gives 401, somebody else's token 403, and the invited person's own succeeds,
  // but only once.
  assert.equal((await functionCall('ADD_USER_TO_PANEL', slot)).status, 401);
  assert.equal((await functionCall('ADD_USER_TO_PANEL', slot, JONAS)).status, 403);
  assert.equal((await functionCall('ADD_USER_TO_PANEL', slot, KARI)).body.data.status, 'success');
  assert.match((await functionCall('ADD_USER_TO_PANEL', slot, KARI)).words, /Already linked/);
  const session = (await openWith(CABIN, '9.0', CABIN_INVITATION.userCode, user)).body.session_token as string;
  await ask('setState', CABIN, '9.0', { user, session }, { partition: 2, state: 'HOME' });
  // The event carries the name of the guest, which shows that the session belongs to the new slot.
  assert.equal((await ask('getTycoEvents', CABIN, '9.0', { user, session })).body.at(-1).appointment, 'Kari Lund');

  // Somebody else gets the place: the guest is out all the same.
  const panel = { panelId: CABIN.serial, server: CABIN.server!.host };
  await functionCall('REMOVE_USER_FROM_PANEL', { ...panel, slotId: 1 }, ANNA);
  const users = [{ userCode: '6543', owner: false, partitions: [0] }];
  const reply = await functionCall('CREATE_SLOTS_FOR_USERS', { ...panel, users }, ANNA);
  // The new holder joins with the code alone, without a slot number.
  await functionCall('ADD_USER_TO_PANEL', { ...panel, email: JONAS.email, userCode: '6543' }, JONAS);
  assert.equal(reply.body.data.assignedUsers[0].userSlot, 1);
  // The slot number is in use again, but the guest's old session must not pass to its new holder.
  assert.match((await ask('getTycoEvents', CABIN, '9.0', { user, session })).words, /SessionTokenNotFound/);
});

test('owners create, change and remove user slots; nobody else does', async () => {
  const panelId = WORKSHOP.serial;
  const server = WORKSHOP.server!.host;
  const create = (userCode: string, person = ANNA) =>
    functionCall('CREATE_SLOTS_FOR_USERS', { panelId, server, users: [{ userCode, owner: false, partitions: [0] }] }, person);
  // A code counts as working when it opens the panel on 4.0, where no user has to sign in.
  const opens = async (code: string) => (await openWith(WORKSHOP, '4.0', code)).status === 200;

  assert.equal((await create('2222', KARI)).status, 403);
  // Slot 1 is the first free one.
  assert.deepEqual((await create('2222')).body.data, { status: 'success', assignedUsers: [{ userSlot: 1 }] });
  assert.ok(await opens('2222'));
  assert.match((await create('2222')).words, /Failed to upload user slot configuration/, 'the code is taken');
  // The code changes in place: the slot stays the same, and the old code stops working at once.
  await functionCall('UPDATE_USER_CODE', { panelId, server, email: '', userSlot: 1, newUserCode: '3333' }, ANNA);
  assert.deepEqual([await opens('2222'), await opens('3333')], [false, true]);

  // Jonas knows a code: that makes him a member.
  const byCode = (userCode: string) => functionCall('ADD_USER_TO_PANEL', { panelId, server, email: JONAS.email, userCode }, JONAS);
  assert.match((await byCode('4444')).words, /No slot found/);
  assert.equal((await byCode('3333')).status, 200);
  // Joining is also written to the system's document in the backend, not just to the panel's
  // slots.
  assert.ok((cloud.backend.documents.get(`Systems/${WORKSHOP.id}`)!['activeUsers'] as string[]).includes(JONAS.email));

  await functionCall('REMOVE_USER_FROM_PANEL', { panelId, server, slotId: 1 }, ANNA);
  assert.equal(await opens('3333'), false);
  // Removing slot 1 made room for seven, and the eighth attempt finds none. The codes run from
  // 5001 to 5007 because a code already taken would be refused for another reason.
  for (let index = 1; index < 8; index++) assert.equal((await create(`500${index}`)).body.data.status, 'success');
  assert.match((await create('6000')).words, /Not enough free slot/);
  assert.equal((await functionCall('GET_PARTITIONS', { panelId: HARBOUR.serial }, ANNA)).body.data.data.partitions[0].id, -1);
});

test('whoever is not the owner changes nothing but their own place, and nothing at all when their invitation has run out', async () => {
  const panel = { panelId: CABIN.serial, server: CABIN.server!.host };
  const [own, owners] = [CABIN_INVITATION.slotId, 0];
  // Changes the invitation in the backend document. The document and the user are replaced by
  // copies, and the other users are kept as they are.
  const mark = (emailStatus: string) => {
    const system = cloud.backend.documents.get(`Systems/${CABIN.id}`)!;
    const users = (system['users'] as { email: string }[]).map(user => (user.email === KARI.email ? { ...user, emailStatus } : user));
    cloud.backend.documents.set(`Systems/${CABIN.id}`, { ...system, users });
  };
  // Only a 403 counts as not allowed. Any other failure still means that the person was entitled
  // to ask, so this tests the right and not the result.
  const isAllowed = async (action: string, fields: object) => (await functionCall(action, { ...panel, ...fields }, KARI)).status !== 403;
  const newCode = (userSlot: number) => isAllowed('UPDATE_USER_CODE', { userSlot, newUserCode: '2580' });
  const join = (slotId: number) => isAllowed('ADD_USER_TO_PANEL', { slotId, email: KARI.email });

  for (const [action, fields] of Object.entries({
    CLEAR_ALL_USER_SLOTS: {},
    CREATE_SLOTS_FOR_USERS: { users: [] },
    REMOVE_USER_FROM_PANEL: { slotId: owners },
  })) {
    assert.equal(await isAllowed(action, fields), false, action);
  }
  // The entries are awaited from left to right, so the invited person has joined the own slot
  // before changing its code.
  assert.deepEqual([await newCode(owners), await join(2), await join(own), await newCode(own)], [false, false, true, true]);
  // The slot is still there, but with the invitation cancelled even reading the partitions is
  // refused.
  mark('Cancelled');
  assert.deepEqual([await newCode(own), await join(own), await isAllowed('GET_PARTITIONS', {})], [false, false, false]);
});

test("takes over a panel of the older app's user", async () => {
  // Saves the account under the same uid and address that the token in `functionCall` will carry.
  cloud.backend.auth.accounts.save({ localId: OLAV.uid, email: OLAV.email, emailVerified: false, providers: [], createdAt: 0, tokensValidFrom: 0 });
  const panel = { panelId: OLAVS_PANEL.serial, server: OLAVS_PANEL.host };
  const users = [{ userCode: '7777', userSlot: 0, owner: true, partitions: [0, 1, 2] }];
  assert.equal((await functionCall('PROVIDE_CONFIG', panel, KARI)).status, 403);
  // The order of the entries is the order of the take-over: the slots are cleared before the
  // owner's is created, and it must exist before it is joined.
  for (const [action, fields] of Object.entries({
    PROVIDE_CONFIG: {},
    CLEAR_ALL_USER_SLOTS: {},
    CREATE_SLOTS_FOR_USERS: { users },
    ADD_USER_TO_PANEL: { email: OLAV.email, slotId: 0 },
  })) {
    assert.equal((await functionCall(action, { ...panel, ...fields }, OLAV)).body.data?.status, 'success', action);
  }
  assert.equal((await functionCall('GET_INTERACTIVE_USERS', panel, OLAV)).body.data.data.rows[0].pru_email, OLAV.email);
  // The right panel on the wrong server is not found.
  assert.match((await functionCall('PROVIDE_CONFIG', { ...panel, server: HARBOUR.server!.host }, OLAV)).words, /getUntId/);
  // Only the serial is exchanged, so signing in and opening both go to the cabin's server.
  const system = { ...CABIN, serial: OLAVS_PANEL.serial };
  assert.equal((await openWith(system, '9.0', '7777', await signIn(system, '9.0', OLAV))).status, 200);
});

test('what is switched, recorded or chosen shows in the next reading', async () => {
  const tokens = await open(CABIN, '9.0');
  const read = async (name: RequestName, places = {}) => (await ask(name, CABIN, '9.0', tokens, {}, places)).body;
  const { events } = pm().state.panels[CABIN.serial]!;
  // `addEvent` numbers from the last entry and the tests read the newest with `at(-1)`, so the log
  // must begin sorted.
  assert.ok(events.length >= 500 && events.every(({ at }, index) => index === 0 || at >= events[index - 1]!.at), 'a long list, oldest first');

  await ask('sendHomeAutCommand', CABIN, '9.0', tokens, { id: 2, value: 'On' });
  // Switching takes four seconds and no time has passed yet.
  assert.equal((await read('homeAutomationDevices'))[1].state, 'Off', 'not at once');
  const camera = { id: 13, format: 'webm' };
  // There is no clip of this camera until one has been made.
  assert.equal((await ask('demandVideo', CABIN, '9.0', tokens, {}, camera)).status, 404);
  await ask('makeVideo', CABIN, '9.0', tokens, { camera_id: 13 });
  // Long enough for both the switching and the recording.
  cloud.clock.forward(6000);
  assert.equal((await read('homeAutomationDevices'))[1].state, 'On');
  assert.match((await read('demandVideo', camera)).path, /\.mp4$/);
  assert.match((await read('getCameras')).at(-1).preview_path, /13/);

  // 257 lies within the 0 to 2047 that is accepted, and it comes back as `recipient_mode`.
  await ask('registerEmailNotification', CABIN, '9.0', tokens, { mode: 257 });
  assert.equal((await read('emailNotifications')).recipient_mode, 257);
  await ask('setPanelName', CABIN, '9.0', tokens, { class: 'WL_SIREN', id: 1, name: 'Siren in the hall' });
  assert.ok((await read('getDevices')).some(({ name }: { name: string }) => name === 'Siren in the hall'));
  const [{ temperature }] = await read('meteoInfo', { period: 7, zones: 3, metrics: 'temperature' });
  // The first value is the newest and equals the sensor's reading; 96 steps make 97 values.
  assert.deepEqual([temperature[0].value, temperature.length], [21.5, 97]);
});
