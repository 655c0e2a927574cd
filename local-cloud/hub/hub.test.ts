/*
 * Tests the hub cloud from the outside, sending the app's own requests and reading back replies,
 * log and outbox. Each test calls start for a fresh home and signs people in as needed; ANNA
 * mostly acts as the owner and JONAS as a member with fewer rights. Time passes by moving the
 * clock forward, and things that happen in the home are played by editing flat or state directly.
 * Where the service has to notice such an edit itself, the test calls changed afterwards.
 */
import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import { tail } from '#sdk/address';
import type { RequestName } from '#sdk/requests';
import { neededRequests } from '../needed-requests.ts';
import { ANNA, JONAS, KARI, PASSWORD, UNREGISTERED_HUB } from '../home/home.ts';
import { digest, HUB, start, stopClocks } from './hub-for-tests.ts';
import type { Device, Hub, LogEntry, Member } from './state.ts';

const [INDOORS, TERRACE] = ['00000001', '00000002'];
const FRONT_DOOR = '30A1C001';
const CAMERA = '30A1C005';
const MINUTE = 60_000;

// Runs after failed tests too, so that no timer of one test outlives it.
afterEach(stopClocks);

// Walks through the whole app once, and fails when the screens need a request that was never made
// here.
test('answers every request of the screens', async () => {
  const { ask, signIn, asked, outbox, clock, flat } = start();
  const anna = await signIn(ANNA);
  const entityId = 'CA4D0003';
  const accessCodeId = 'C0DE0301';
  const device = await anna.read(tail`devices/${FRONT_DOOR}`);
  const person = (await anna.read(tail`users/${JONAS.uid}`)) as Member;
  // Registering sends two codes, first to the phone and then by mail, so the last two messages are
  // read in that order. It is a function because later requests add messages.
  const codes = () => outbox.slice(-2).map(({ code }) => code);

  await ask('getAccountByEmailOrPhone', { email: ANNA.email });
  await ask('addUserToAjax', { login: KARI.email, passwordHash: digest('x'), phone: '+4740000003', firstName: 'Kari' });
  await ask('contactInfoConfirm', { email: KARI.email, phoneToken: codes()[0], emailToken: codes()[1] });
  await ask('resetPasswordToAjax', { phoneOrEmail: KARI.email });
  // A reset asked for by mail address is completed with the mail code alone, and the phone code
  // stays empty.
  await ask('resetPasswordCompleteToAjax', { phoneOrEmail: KARI.email, phoneCode: '', mailCode: codes()[1], newPw: digest(PASSWORD) });
  await ask('refreshToken', { userId: anna.userId, refreshToken: anna.refreshToken });

  const { id: roomId } = await anna.ask('createRoom', { roomName: 'Attic' });
  const { id: groupId } = await anna.ask('createGroup', { groupName: 'Top' });
  // Not awaited yet: the search looks again only when a second of the clock has passed, and the
  // clock is moved below.
  const linked = anna.ask('linkDeviceAjax', { deviceId: '5E90A3', deviceName: 'Heater', roomId, groupId });
  // Lets the request get as far as setting its first timer; if the clock moved before that, the
  // search would miss the jump.
  await new Promise(setImmediate);
  clock.forward(5000);
  const { id: deviceId } = (await linked) as Device;
  // Starts adding a card and leaves it unfinished, which is why the story opens with exitCardMode.
  const bind = await anna.ask('linkAccessControlEntities', { entity: { color: 'WHITE', name: 'New', cardType: 'CARD', userId: null } });
  assert.ok(bind.token);

  // The order matters. Card mode is left before the next card operation, the device is unlinked
  // before its room and group go, and settings come before arming, which would block them. The
  // reads inside the list run while it is being built, so they show the home as it was before the
  // first step.
  const story: [RequestName, object][] = [
    ['exitCardMode', {}],
    ['commandEntity', { entityId, entityType: 'ACCESS_CARD', command: 'ENABLE_ACCESS_CARD' }],
    ['updateAccessControlEntity', { entityId, entity: { ...flat.cards[entityId], name: 'Friends' } }],
    ['unbindAccessControlEntities', { entityId }],
    ['exitCardMode', {}],
    ['formatAccessCard', {}],
    ['createAccessCode', { name: 'Olav', password: '5555', duressPassword: null, index: 303 }],
    ['updateAccessCode', { accessCodeId, accessCode: { ...(await anna.read(tail`accessCodes/${accessCodeId}`)), index: 350 } }],
    ['updateAccessCodePassword', { accessCodeId, newPassword: '123456' }],
    ['updateAccessCodeDisarmPassword', { accessCodeId, newPassword: '6543' }],
    ['deleteAccessCodeDisarmPassword', { accessCodeId }],
    ['deleteAccessCode', { accessCodeId }],
    ['updateRoomInfo', { roomId, roomName: 'Loft' }],
    ['updateRoomImage', { roomId, image: new Blob(['x'], { type: 'image/png' }) }],
    ['deleteRoomImage', { roomId }],
    ['updateGroupInfo', { groupId, groupName: 'Roof', additionalBodyData: { bulkArmInvolved: false, bulkDisarmInvolved: true } }],
    ['updateGroupImage', { groupId, image: new Blob(['x'], { type: 'image/png' }) }],
    ['deleteGroupImage', { groupId }],
    ['sendCommandToDevice', { deviceId, deviceType: 'Socket', command: 'SWITCH_ON' }],
    ['rangeExtenderBind', { deviceId, rexId: '30A1C009' }],
    ['rangeExtenderUnBind', { deviceId }],
    ['unlinkDeviceAjax', { deviceId }],
    ['updateDeviceAjax', { deviceId: FRONT_DOOR, device: { ...device, deviceName: 'Main door' } }],
    ['deleteRoom', { roomId }],
    ['deleteGroup', { groupId }],
    ['setOnOffGroupMode', { groupsMode: 'OFF' }],
    ['hubCommands', { more: 'switchOnDemandPhotoMode', body: { enabledFeatures: [] } }],
    ['updateAjaxPanelById', { body: { ...(await anna.read()), name: 'City flat' } }],
    ['setAjaxState', { state: 'ARM', groupId: null }],
    ['getAccessRequest', {}],
    ['updateAccessRequest', { requestNumber: 1, declined: true }],
    ['getAjaxUsersById', {}],
    ['updateUserToAjax', { boundUserId: JONAS.uid, user: { ...person, hubBindingRole: 'MASTER' } }],
    ['putUserCommands', { boundUserId: JONAS.uid, deviceId: CAMERA, more: 'photoOnDemand/permissions', body: { active: true } }],
    ['deleteUserHubMonitoring', { companyId: 'nora' }],
    ['bindUserToHub', { login: 'new@example.com' }],
    ['revokeInvitation', { login: 'new@example.com' }],
    ['unbindUserFromHub', { boundUserId: JONAS.uid }],
    ['changeUserPhone', { ajaxPwHash: digest(PASSWORD), newPhone: '+4740000009' }],
  ];
  // One after the other, since steps build on earlier ones; the name is passed along to show which
  // request failed.
  for (const [name, body] of story) await assert.doesNotReject(anna.ask(name, body), name);
  // Jonas has just been removed from the flat, but his account remains and can add a hub of its
  // own.
  const jonas = await signIn(JONAS);
  await jonas.ask('addPanelAjax', { hubQrCode: UNREGISTERED_HUB.key.replaceAll('-', ''), hubName: 'Studio' });

  // Lists the missing names in the failure message, where comparing counts would only give a
  // number.
  assert.deepEqual(
    neededRequests('Ajax').filter(name => !asked.has(name)),
    [],
  );
  const names = [flat.devices[FRONT_DOOR]!.deviceName, flat.record.name, flat.users[JONAS.uid], flat.armed, Object.keys(flat.rooms).length];
  // Looks at the outcome of the story: the renamed door and hub, Jonas gone, the hub armed, and
  // six rooms because the attic was added and removed again.
  assert.deepEqual(names, ['Main door', 'City flat', undefined, true, 6]);
});

test('arming one group leaves the other, and others see who did it', async () => {
  const { signIn } = start();
  const [anna, jonas] = [await signIn(ANNA), await signIn(JONAS)];
  // Reads the groups as Anna, so what Jonas does is seen through another person's session.
  const states = async () => ((await anna.read('groups')) as { state: string }[]).map(({ state }) => state);

  await jonas.ask('setAjaxState', { state: 'ARM', groupId: INDOORS });
  // One group armed out of two makes the hub partially armed.
  assert.deepEqual([await states(), (await anna.read()).state], [['ARMED', 'DISARMED'], 'PARTIALLY_ARMED_NIGHT_MODE_OFF']);
  const [newest] = (await anna.read('logs')) as LogEntry[];
  // The code is built by byUser: 22 for a person and 01 for arming. Anna reads it, yet it names
  // Jonas.
  assert.deepEqual([newest!.eventCode, newest!.eventType, newest!.sourceObjectName, newest!.sourceObjectId], ['M_22_01', 'SECURITY', 'Jonas Berg', JONAS.uid]);
  await anna.ask('setAjaxState', { state: 'ARM', groupId: TERRACE });
  // No command armed the whole hub; its state follows from both groups being armed.
  assert.equal((await anna.read()).state, 'ARMED');
  await anna.ask('setAjaxState', { state: 'DISARM', groupId: INDOORS });
  assert.deepEqual(await states(), ['DISARMED', 'ARMED']);
});

test('night mode is the whole hub’s', async () => {
  const { signIn } = start();
  const anna = await signIn(ANNA);
  // Sends a state and returns how the hub then describes itself, which need not be the same word.
  const after = async (state: string) => {
    await anna.ask('setAjaxState', { state });
    return (await anna.read()).state as string;
  };
  // With groups in use, night mode is a suffix to the armed state, so the hub counts as disarmed
  // while night mode is on.
  assert.deepEqual([await after('NIGHT_MODE_ON'), await after('NIGHT_MODE_OFF')], ['DISARMED_NIGHT_MODE_ON', 'DISARMED_NIGHT_MODE_OFF']);
  await anna.ask('setOnOffGroupMode', { groupsMode: 'OFF' });
  // Without groups, night mode is a state of its own, and disarming ends it. The calls in the list
  // are awaited from left to right, so each starts from the state before it.
  assert.deepEqual([await after('NIGHT_MODE_ON'), await after('DISARM'), await after('ARM')], ['NIGHT_MODE', 'DISARMED', 'ARMED']);
});

test('a refresh token renews a session once', async () => {
  const { ask, signIn, clock, state, changed } = start();
  const anna = await signIn(ANNA);
  const renewed = await ask('refreshToken', { userId: anna.userId, refreshToken: anna.refreshToken });
  // Using the same refresh token a second time is refused, though the first use succeeded a moment
  // ago.
  await assert.rejects(ask('refreshToken', { userId: anna.userId, refreshToken: anna.refreshToken }), { status: 401 });
  // The old session has to go on for a short while after renewal, or requests already on their way
  // would fail.
  await anna.read(); // a request under way with the old session
  // Two minutes are enough for the old session to end, while the renewed one still works below.
  clock.forward(2 * MINUTE);
  await assert.rejects(anna.read(), /User is not authorized/);
  const readWith = (token: string) => ask('getAjaxPanelInfo', { userId: anna.userId, hubId: HUB }, token);
  await readWith(renewed.sessionToken);
  // Seventeen minutes after the renewal in all, so the new session has run out as well.
  clock.forward(15 * MINUTE);
  await assert.rejects(readWith(renewed.sessionToken), /User is not authorized/);

  const other = await signIn(ANNA);
  // Removes the whole table and not just its entries, so the service must also cope with the field
  // being absent.
  delete (state as Partial<typeof state>).sessions; // all ended from outside
  changed();
  await assert.rejects(other.read(), /User is not authorized/);
});

// Jonas writes to the log between the pages, which would shift plain page numbers and repeat
// entries.
test('the log comes in pages without gap or repeat, also while something happens', async () => {
  const { signIn, flat } = start();
  const [anna, jonas] = [await signIn(ANNA), await signIn(JONAS)];
  // Taken before the first page is read. The numbered keys come in rising order, so reversing puts
  // the newest first, as the app shows them.
  const expected = Object.values(flat.logs).reverse();
  const read: LogEntry[] = [];
  // A full page has 20 entries, so a shorter one is the last. Starting length at 20 lets the first
  // round run.
  for (let page = 1, length = 20; length === 20; page++) {
    const entries = (await anna.read(page === 1 ? 'logs' : tail`logs?page=${page}`)) as LogEntry[];
    length = entries.length;
    read.push(...entries);
    // Odd pages arm and even ones disarm, so that every round really changes the state.
    await jonas.ask('setAjaxState', { state: page % 2 ? 'ARM' : 'DISARM', groupId: INDOORS });
  }
  // More than 80 entries means at least five pages; with one or two, a shift between pages could
  // go unnoticed.
  assert.ok(read.length > 80);
  // Equal to the list from the start: nothing skipped, nothing twice, and none of the entries that
  // Jonas added meanwhile.
  assert.deepEqual(
    read.map(({ timestamp }) => timestamp),
    expected.map(({ timestamp }) => timestamp),
  );
  // Sorting works on the new list from map, so the left side keeps the order in which entries were
  // read.
  assert.deepEqual(
    read.map(({ timestamp }) => timestamp),
    read.map(({ timestamp }) => timestamp).sort((a, b) => b - a),
  );
});

test('refuses with the words that the app knows', async () => {
  const { ask, signIn, state, flat } = start();
  const [anna, jonas] = [await signIn(ANNA), await signIn(JONAS)];
  // The login is unused, so a refusal can only come from the phone number that a case passes in.
  const register = (phone: string, login = 'new@example.com') => ask('addUserToAjax', { login, passwordHash: digest('x'), phone });
  const link = (deviceId: string) => anna.ask('linkDeviceAjax', { deviceId, deviceName: 'x', roomId: Object.keys(flat.rooms)[0], groupId: INDOORS });
  const addHub = (hubQrCode: string) => jonas.ask('addPanelAjax', { hubQrCode });
  // Functions and not promises, so that a request starts only when its turn comes. The last case
  // leaves a card operation running, which would get in the way of other card requests after it.
  const cases: [() => Promise<unknown>, RegExp][] = [
    [() => ask('loginToAjax', { email: ANNA.email, pw: digest('wrong') }), /Wrong login or password/],
    [() => ask('getAccountByEmailOrPhone', { email: KARI.email }), /Account not found/],
    [() => register('40000003'), /failed phone format/],
    [() => register('+4740000001'), /Overlaps with validated account credentials/],
    [() => ask('contactInfoConfirm', { email: KARI.email, phoneToken: '1234567', emailToken: '1' }), /Size must be between 2 and 6/],
    [() => ask('contactInfoConfirm', { email: KARI.email, phoneToken: '1234', emailToken: '1234' }), /bad or discarded token/],
    [() => anna.ask('changeUserPhone', { ajaxPwHash: digest('x'), newPhone: '+4740000008' }), /bad_password_hash_or_new_phone/],
    [() => anna.ask('changeUserPhone', { ajaxPwHash: digest(PASSWORD), newPhone: '+4740000002' }), /not_unique_new_phone/],
    [() => anna.ask('getAjaxPanelInfo', { hubId: UNREGISTERED_HUB.serial, more: 'users/anna' }), /Validation error.*HUB.*not_found/],
    [() => anna.ask('getAjaxPanelInfo', { hubId: 'x' }), /Malformed Object id/],
    [() => addHub('123'), /Hub QR code should be in format/],
    [() => addHub('0'.repeat(20)), /invalid_master_key/],
    [() => addHub(flat.key.replaceAll('-', '')), /master_key_in_use/],
    [() => jonas.ask('createRoom', { roomName: 'x' }), /Forbidden/],
    [() => jonas.ask('updateUserToAjax', { boundUserId: JONAS.uid, user: { ...flat.users[JONAS.uid], hubBindingRole: 'MASTER' } }), /Forbidden/],
    [() => anna.ask('deleteRoom', { roomId: Object.keys(flat.rooms)[0] }), /delete room that contains any device/],
    [() => anna.ask('deleteGroup', { groupId: INDOORS }), /delete group that contains any device/],
    [() => anna.ask('bindUserToHub', { login: JONAS.email }), /The user is already bound to the hub/],
    [() => anna.ask('bindUserToHub', { login: JONAS.email, hubBindingRole: 'PRO' }), /profi_does_not_exist/],
    [() => link('xyz'), /Device QR code should be in format 00000/],
    [() => link(`${FRONT_DOOR}1`), /Device was already linked/],
    [() => anna.ask('rangeExtenderBind', { deviceId: CAMERA, rexId: '30A1C009' }), /RangeExtender device doesn't support binding to/],
    [() => anna.ask('createAccessCode', { name: 'x', password: '4711', duressPassword: null, index: 310 }), /NewAccessCode.*NOT UNIQUE/],
    [() => anna.ask('formatAccessCard').then(() => anna.ask('formatAccessCard')), /Access card operation already in progress/],
  ];
  // The error's message holds the reply's body as JSON, so the patterns match the words and also
  // the object type in it.
  for (const [request, words] of cases) await assert.rejects(request(), words);

  const groupsPermissions = [{ groupId: INDOORS, groupPermissions: ['ARM', 'DISARM'] }];
  // Jonas may now arm and disarm INDOORS only, which makes the next request for TERRACE fail.
  await anna.ask('updateUserToAjax', { boundUserId: JONAS.uid, user: { ...flat.users[JONAS.uid], groupsPermissions } });
  await assert.rejects(jonas.ask('setAjaxState', { state: 'ARM', groupId: TERRACE }), /Forbidden/);
  await anna.ask('setAjaxState', { state: 'ARM', groupId: TERRACE });
  // One armed group is enough to block settings, even though the device would go into the other,
  // disarmed group.
  await assert.rejects(link('5E90A3'), /WRONG_STATE/);
  // With no channel left the hub is offline, and that is checked before its armed state, so even
  // disarming is refused.
  flat.record.activeChannels = [];
  await assert.rejects(anna.ask('setAjaxState', { state: 'DISARM', groupId: TERRACE }), /RECEIVER_OFFLINE/);
  // The requests already made in this test are over the new limit, so the very next one is
  // refused.
  state.settings.requestsPerMinute = 3;
  await assert.rejects(anna.read(), /requests per minute.*exceeded/);
});

test('an invited person registers, and joins through the owner', async () => {
  const { ask, signIn, outbox } = start();
  const anna = await signIn(ANNA);
  // Kari is invited by mail address before she has an account.
  assert.deepEqual(await anna.read('invites'), [KARI.email]);
  await ask('addUserToAjax', { login: KARI.email, passwordHash: digest(PASSWORD), phone: '+4740000003', firstName: 'Kari' });
  assert.equal((await ask('getAccountByEmailOrPhone', { email: KARI.email })).confirmed, false);
  // Finds the newest message to one receiver, so the phone code and the mail code do not depend on
  // the order of sending.
  const codeTo = (receiver: string) => outbox.findLast(({ to }) => to === receiver)!['code'];
  await ask('contactInfoConfirm', { email: KARI.email, phoneToken: codeTo('+4740000003'), emailToken: codeTo(KARI.email) });
  const kari = await signIn(KARI);
  // An account alone gives no access, and the hub is reported as not found rather than forbidden.
  await assert.rejects(kari.read(), /HUB.*not_found/);
  assert.equal((await anna.ask('bindUserToHub', { login: KARI.email, hubBindingRole: 'USER' })).result, 'USER_BOUND');
  // Once bound, Kari can read the hub, and her invitation has left the list.
  assert.deepEqual([(await kari.read()).id, await anna.read('invites')], [HUB, []]);
});

test('a search for a device ends when the device is switched on, or when its time is over', async () => {
  const { signIn, state, clock, flat } = start();
  const anna = await signIn(ANNA);
  const link = () => anna.ask('linkDeviceAjax', { deviceId: 'ABCDEF', deviceName: 'Fan', roomId: Object.keys(flat.rooms)[0], groupId: INDOORS });
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const inVain = assert.rejects(link(), /Device search timeout/);
  await new Promise(setImmediate);
  // Long enough to pass the search time, after which the request ends with the refusal.
  clock.forward(31_000);
  await inVain;

  const search = link();
  await new Promise(setImmediate);
  // Ten seconds without a result must leave the search running.
  clock.forward(10_000);
  state.newDevices['ABCDEF'] = { deviceType: 'Relay', color: 'WHITE' };
  // The search looks once a second, so one more second is enough to find the device.
  clock.forward(1000);
  // Registration starts only after the search has ended, so the device is still waiting at this
  // point.
  assert.equal((await search).state, 'WAIT_REGISTRATION');
  // Five seconds cover the three that registration takes.
  clock.forward(5000);
  assert.equal((await anna.read(tail`devices/ABCDEF`)).state, 'ACTIVE');
});

test('settings replace a device, but not what it measures, and codes are never read back', async () => {
  const { signIn, flat } = start();
  const anna = await signIn(ANNA);
  const door = (await anna.read(tail`devices/${FRONT_DOOR}`)) as Device;
  // The door opens after the app has read it, so the copy in door is out of date.
  flat.devices[FRONT_DOOR]!['reedClosed'] = false;
  await anna.ask('updateDeviceAjax', { deviceId: FRONT_DOOR, device: { ...door, armDelaySeconds: 5, imgUrlType: 'DoorProtect' } });
  const changed = (await anna.read(tail`devices/${FRONT_DOOR}`)) as Device;
  // Settings come from the app, even a field that the device types do not list, but the reed
  // contact keeps the value from the home.
  assert.deepEqual([changed['armDelaySeconds'], changed['imgUrlType'], changed['reedClosed']], [5, 'DoorProtect', false]);

  const keypad = (await anna.read(tail`devices/30A1C003`)) as Device;
  await anna.ask('updateDeviceAjax', { deviceId: keypad.id, device: { ...keypad, password: '9911' } });
  // Sends the keypad as it was read before the password was set, as an app does that never sees
  // the code.
  await anna.ask('updateDeviceAjax', { deviceId: keypad.id, device: keypad });
  const shown = JSON.stringify([await anna.read(tail`devices/${keypad.id}`), await anna.read(tail`accessCodes/C0DE0301`)]);
  // Read from the state itself, because no reply contains the password; it has outlasted the
  // update without one.
  assert.equal(flat.devices[keypad.id]!['password'], '9911');
  // 9911 is the keypad's password and 4711 that of the access code; neither may show in what an
  // app reads.
  assert.doesNotMatch(shown, /9911|4711/);
});

test('a card is added step by step while the app asks', async () => {
  const { signIn, flat } = start();
  const anna = await signIn(ANNA);
  const add = async () =>
    (await anna.ask('linkAccessControlEntities', { entity: { color: 'BLACK', name: 'Spare', cardType: 'TAG', userId: ANNA.uid } })).token as string;
  // Asks for the status until the operation ends, and gathers what the app would show at each
  // step.
  const follow = async (token: string) => {
    const steps: string[] = [];
    for (let step = { status: 'IN_PROGRESS', awaitingUserAction: '', errorCode: null }; step.status === 'IN_PROGRESS';) {
      step = await anna.read(tail`accessControl/status?token=${token}`);
      // An error goes first, then success; otherwise the step is named by what the person has to
      // do next.
      steps.push(step.errorCode ?? (step.status === 'SUCCESS' ? step.status : step.awaitingUserAction));
    }
    // The same step may be reported several times. A Set keeps the first of each in order, so the
    // number of polls does not matter.
    return [...new Set(steps)];
  };
  flat.cardIsFull = true;
  assert.deepEqual(await follow(await add()), ['SELECT_KEYPAD', 'PUT_CARD_TO_KEYPAD', 'CARD_FULL']);
  // Formatting frees the card, and following it to the end matters, as a second card operation is
  // refused while one runs.
  await follow((await anna.ask('formatAccessCard')).token);
  assert.deepEqual(await follow(await add()), ['SELECT_KEYPAD', 'PUT_CARD_TO_KEYPAD', 'SUCCESS']);
  assert.ok(((await anna.read('accessControl/entities')) as { name: string }[]).some(({ name }) => name === 'Spare'));
});

test('photos on demand follow the rights of each person', async () => {
  const { signIn, clock } = start();
  const [anna, jonas] = [await signIn(ANNA), await signIn(JONAS)];
  const photo = (who: typeof anna) => who.ask('sendCommandToDevice', { deviceId: CAMERA, deviceType: 'MotionCamPhod', command: 'MAKE_PHOTO' });
  // Jonas has a right to this camera, but it holds only while its group is armed.
  await assert.rejects(photo(jonas), /Forbidden/); // only while the camera is armed
  await anna.ask('setAjaxState', { state: 'ARM', groupId: INDOORS });
  await photo(jonas);
  // Reads the newest entry afresh each time, as a reply is a copy and would not show the later
  // change.
  const links = async () => ((await anna.read('logs')) as LogEntry[])[0]!.additionalData!.orderedResourceLinks;
  assert.deepEqual(await links(), [{ status: 'IN_PROGRESS' }]);
  // A photo takes three seconds, so after four the same entry has gone from IN_PROGRESS to READY.
  clock.forward(4000);
  assert.equal((await links())[0]!.status, 'READY');
});

test('what happens in the flat reaches the log', async () => {
  const { signIn, flat, changed } = start();
  const anna = await signIn(ANNA);
  const newest = async (count: number) =>
    ((await anna.read('logs')) as LogEntry[]).slice(0, count).map(({ eventCode, eventType }) => `${eventCode} ${eventType}`);
  // Edits the home behind the service's back and then calls changed, which makes it compare and
  // log.
  const happen = (change: (hub: Hub) => void) => {
    change(flat);
    changed();
  };
  const before = await newest(1);
  happen(hub => (hub.devices[FRONT_DOOR]!['reedClosed'] = false));
  // The flat is disarmed, so an opened door leaves the newest entry as it was.
  assert.deepEqual(await newest(1), before); // somebody comes home
  // Set without an app, so the arming is put down to the keypad.
  happen(hub => (hub.groups[INDOORS]!.state = 'ARMED'));
  // The whole device is replaced here and not just edited; devices are compared by id, so the
  // change is still seen.
  happen(hub => (hub.devices['30A1C014'] = { ...hub.devices['30A1C014']!, reedClosed: false }));
  // Newest first: M_01_20 is a DoorProtect being opened, M_19_21 a KeypadPlus arming the group.
  assert.deepEqual(await newest(2), ['M_01_20 ALARM', 'M_19_21 SECURITY']);
});
