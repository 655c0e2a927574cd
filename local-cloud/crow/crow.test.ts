/*
 * Drives the whole Crow service in memory, through the same handle and changed functions that its
 * host calls. Each start gives a test its own clock, state and outbox, so tests don't affect each
 * other, and time moves on by clock.forward instead of waiting. Most checks read the replies; some
 * tests also change or read the service's live state directly, to play events at the home.
 */
import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import { REQUESTS, type RequestName } from '#sdk/requests';
import { neededRequests } from '../needed-requests.ts';
import { Clock } from '../clock.ts';
import { ANNA, HOME, JONAS, KARI, PASSWORD, REMOTE_PASSWORD, UNOWNED_PANEL, USER_CODE } from '../home/home.ts';
import { SECRETS } from '../home/secrets.ts';
import type { Call, Message, Surroundings } from '../service.ts';
import { SECOND } from './areas.ts';
import { crow } from './crow.ts';
import type { CrowState } from './state.ts';

const PANEL = `/panels/${HOME.serial}`;
const CREDENTIALS = { grant_type: 'password', client_id: SECRETS.clientId, client_secret: SECRETS.clientSecret };

const clocks: Clock[] = [];
// Clocks stay in the array after their test, so reset has to bear being called on the same clock
// again.
afterEach(() => clocks.forEach(clock => clock.reset()));

function start() {
  const clock = new Clock();
  clocks.push(clock);
  const outbox: Omit<Message, 'at'>[] = [];
  // Only clock and send are supplied, hence the double cast. Code that comes to use another part
  // of the surroundings will find it undefined here.
  const service = crow({ clock, send: message => outbox.push(message as Message) } as Partial<Surroundings> as Surroundings);
  // Sends one call straight to the service. The query is cut off the path because a call carries
  // the two apart, headers appear only for a given token or code, and a reply without a status
  // counts as 200.
  const ask = async (method: string, path: string, { body, token, code }: { body?: unknown; token?: string; code?: string } = {}) => {
    const [place, query] = path.split('?') as [string, string?];
    const headers = { ...(token && { authorization: `Bearer ${token}` }), ...(code && { 'x-crow-cp-user': code }) };
    const call: Call = { method, host: 'crow.example.com', path: place, query: new URLSearchParams(query), headers, body };
    const reply = await service.handle(call);
    // eslint-disable-next-line @typescript-eslint/no-explicit-any -- replies of many kinds
    return { status: reply.status ?? 200, body: reply.body as any, type: reply.type, caller: call.caller };
  };
  // Gives undefined when the sign-in is refused, in spite of the cast, since an error body has no
  // access_token. The test of the forgotten password relies on this.
  const signIn = async (username: string, password = PASSWORD) =>
    (await ask('POST', '/o/token/', { body: { ...CREDENTIALS, username, password } })).body.access_token as string;
  // Relies on the list running from the newest event on, so page 1 with a size of count holds the
  // latest ones.
  const newestEvents = async (token: string, count = 1) =>
    (await ask('GET', `${PANEL}/events/?page=1&page_size=${count}`, { token })).body.results as { cid: number; text: string }[];
  // The state is the live object of the service, not a copy. A test that writes to it calls
  // changed afterwards when the service should react, as for a window opened by hand.
  return { clock, outbox, ask, signIn, newestEvents, state: service.state as CrowState, changed: () => service.changed!() };
}

test('every request of the screens is answered', async t => {
  const name = 'New name';
  const user = {
    name,
    user_code: '4321',
    arm: true,
    stay: true,
    disarm: true,
    disarm_stay: true,
    can_edit_himself: true,
    can_edit_all_users: false,
    areas: [0],
  };
  // Bodies for requests whose row in REQUESTS has no ready object to send, or that need values
  // fitting this home. A request missing here falls back on its row.
  const bodies: Partial<Record<RequestName, unknown>> = {
    authenticateToCrow: { ...CREDENTIALS, username: ANNA.email, password: PASSWORD },
    registerToCrow: { password1: 'Fjordhund7', password2: 'Fjordhund7', first_name: 'Ola', last_name: 'Dahl', email: 'ola@example.com' },
    resetPasswordToCrow: { email: ANNA.email },
    updateAuthUser: { first_name: 'Anne', last_name: 'Berg' },
    addUser: user,
    updateUser: user,
    changeZoneConfig: { name },
    changeOutputConfig: { name },
    ChangeKeypadConfigCrow: { name },
    ChangeAreaConfigurationCrow: { name, exit_delay: 30, stay_exit_delay: 0 },
    setMaintenance: {},
    updateCommunicationDects: { phone: ['+47 900 00 103', '', '', '', '', ''] },
    UpdatePanelNameCrow: { name, control_panel: { mac: HOME.serial } },
    UpdatePanelLocationCrow: { name, control_panel: { mac: HOME.serial, longitude: 5.3, latitude: 60.4 } },
    AddEmailCrow: { key: 'ola@example.com' },
    UpdateNotificationsByEmailCrow: { key: ANNA.email, notifications_filter: { arm: false }, receive_pictures: false },
    AddPanelCrow: { name, user_code: USER_CODE, control_panel: { mac: UNOWNED_PANEL.serial, remote_access_password: REMOTE_PASSWORD } },
    modifyCrowPanelUser: { user_code: USER_CODE, control_panel: { mac: HOME.serial, remote_access_password: REMOTE_PASSWORD } },
    TakePictureCrow: { client_secret: SECRETS.clientSecret },
    BypassCrow: { bypass: true },
  };
  const requests = neededRequests('Crow');
  // Keeps the loop from passing with nothing to do, should the list of needed requests come back
  // empty or far too short.
  assert.ok(requests.length > 50);
  for (const request of requests) {
    await t.test(request, async () => {
      // Each request gets a fresh service, so one that deletes or renames something can't spoil
      // those after it.
      const { ask, signIn } = start();
      const row = REQUESTS[request];
      // Values for the placeholders in the path templates. A placeholder without an entry would
      // end up in the path as the text "undefined".
      const places: Record<string, string> = {
        control_panel_mac: HOME.serial,
        output_id: request === 'TakePictureCrow' ? '5' : '1',
        type: 'zone',
        interface_id: '32533',
        'body.user_id': '11',
      };
      const path = String(row.template)
        .replace('{crowBase}', '')
        .replace(/\{([^}]+)\}/g, (_, place: string) => places[place]!);
      // A query is sent only if the row has one. Measurements need a duration, as they are refused
      // with 400 without it; the other requests get the first page of five.
      const query = 'query' in row ? (request === 'getMeasurementsByDevice' ? '?duration=1day' : '?page=1&page_size=5') : '';
      const body = bodies[request] ?? (typeof row.body === 'object' ? row.body : undefined);
      const reply = await ask(row.method, path + query, { body, token: await signIn(ANNA.email), code: USER_CODE });
      // The message carries status and body, so a failure tells why the service refused.
      assert.ok(reply.status < 300, `${reply.status} ${JSON.stringify(reply.body)}`);
    });
  }
});

test('arms after the exit delay, and names the person', async () => {
  const { ask, signIn, newestEvents, clock } = start();
  const [anna, jonas] = [await signIn(ANNA.email), await signIn(JONAS.email)];
  const stateOf = async (area: number) => (await ask('GET', `${PANEL}/areas/${area}/`, { token: anna })).body.state as string;

  // The order is forced because the terrace door of this home is open, which would otherwise give
  // 409.
  assert.equal((await ask('PATCH', `${PANEL}/areas/0/`, { token: jonas, body: { state: 'arm', force: true } })).body.state, 'arm in progress');
  // The event is there while the delay still runs: the order itself is logged under the caller's
  // name, not the end of the countdown.
  assert.match((await newestEvents(anna))[0]!.text, /^House armed by Jonas Berg$/);
  // The exit delay is 4 panel seconds, 4 * 1500 = 6000 ms. The first step stops at 5900, just
  // before the end, and the next one goes to 6100, just after it.
  clock.forward(4 * SECOND - 100);
  assert.equal(await stateOf(0), 'arm in progress');
  clock.forward(200);
  // The second area shows that an order touches no area but its own.
  assert.deepEqual([await stateOf(0), await stateOf(1)], ['armed', 'disarmed']);

  await ask('PATCH', `${PANEL}/areas/0/`, { token: anna, body: { state: 'disarm', force: true } });
  assert.deepEqual([await stateOf(0), (await newestEvents(anna))[0]!.text], ['disarmed', 'House disarmed by Anna Berg']);
});

// Each wait is chosen so that a countdown that was not stopped would show. Arming at 0 would end
// at 6000, but the disarm comes at 3000 and the check at 6000. Arming again at 6000 would end at
// 12000, but stay replaces it at 8000 and the check at 12500 still finds the stay delay, which
// ends at 14000.
test('an order during the exit delay replaces the one before', async () => {
  const { ask, signIn, clock, state } = start();
  const token = await signIn(ANNA.email);
  const order = (order: string) => ask('PATCH', `${PANEL}/areas/0/`, { token, body: { state: order, force: true } });
  // This reference stays good through all the orders because the service changes the area in
  // place.
  const house = state.panels[HOME.serial]!.areas[0]!;

  await order('arm');
  clock.forward(3000);
  await order('disarm');
  clock.forward(3000);
  assert.equal(house.state, 'disarmed');
  await order('arm');
  clock.forward(2000);
  await order('stay');
  clock.forward(3 * SECOND);
  assert.equal(house.state, 'stay arm in progress');
  clock.forward(SECOND);
  assert.equal(house.state, 'stay_armed');
});

test('without force an area with an open zone stays disarmed', async () => {
  const { ask, signIn, state } = start();
  const order = { token: await signIn(ANNA.email), body: { state: 'arm', force: false } };
  // The refusal has to name the zone, as the text is all that tells the person what to close.
  assert.match((await ask('PATCH', `${PANEL}/areas/0/`, order)).body.detail, /Terrace door is open/);
  assert.equal(state.panels[HOME.serial]!.areas[0]!.state, 'disarmed');
  // The same order passes for the other area, since only zones that belong to the ordered area
  // count.
  assert.equal((await ask('PATCH', `${PANEL}/areas/1/`, order)).status, 200);
});

test('refuses with the words and statuses that the app knows', async () => {
  const { ask, signIn, state } = start();
  const token = await signIn(ANNA.email);
  const panel = state.panels[HOME.serial]!;
  const arm = () => ask('PATCH', `${PANEL}/areas/0/`, { token, body: { state: 'arm', force: true } });
  // Tries to add a panel, by default the one that nobody owns. Password, code and serial can each
  // be made wrong alone, so a case shows which of them is refused.
  const boathouse = (password: string, code: string, mac: string = UNOWNED_PANEL.serial) =>
    ask('POST', '/panels/', { token, body: { name: 'Boathouse', user_code: code, control_panel: { mac, remote_access_password: password } } });
  const register = (password: string, email = 'new@example.com') =>
    ask('POST', '/auth/registration/', { body: { email, password1: password, password2: password } });
  // Gives the panel user a code again, which is how the app recovers after the code was changed at
  // the panel.
  const repair = (code: string) =>
    ask('PATCH', '/panel_users/11/', { token, body: { user_code: code, control_panel: { mac: HOME.serial, remote_access_password: REMOTE_PASSWORD } } });

  // The requests are functions so that each is sent in its turn in the loop and not while the
  // table is built. The words are matched against the whole body as JSON, so the patterns also fix
  // the field under which an error stands. For a panel added already, the pattern rules out
  // "Wrong" and "Invalid", which would mean that the codes were refused instead.
  const cases: [what: string, refused: () => ReturnType<typeof ask>, status: number, words: RegExp][] = [
    ['wrong password', () => ask('POST', '/o/token/', { body: { ...CREDENTIALS, username: ANNA.email, password: 'x' } }), 400, /"invalid_grant"/],
    [
      'wrong client',
      () => ask('POST', '/o/token/', { body: { ...CREDENTIALS, client_secret: 'x', username: ANNA.email, password: PASSWORD } }),
      401,
      /"invalid_client"/,
    ],
    ['unknown token', () => ask('GET', '/panels/', { token: 'old' }), 401, /credentials were not provided/],
    ["somebody else's panel", async () => ask('GET', `${PANEL}/zones/`, { token: await signIn(KARI.email) }), 404, /Not found/],
    ['wrong confirming code', () => ask('PUT', `${PANEL}/zones/3/`, { token, code: '9999', body: { name: 'x' } }), 403, /Wrong credentials provided to CP/],
    ['unknown panel', () => boathouse(REMOTE_PASSWORD, USER_CODE, 'FFFFFFFFFFFF'), 400, /^\{"control_panel":\{"mac":.*Invalid/],
    ['wrong remote password', () => boathouse('x', USER_CODE), 400, /^\{"control_panel":\{"remote_access_password":.*Wrong/],
    ['wrong user code', () => boathouse(REMOTE_PASSWORD, '9999'), 400, /"control_panel".*"user_code":.*Invalid/],
    ['a panel added already', () => boathouse(REMOTE_PASSWORD, USER_CODE, HOME.serial), 400, /^(?!.*(Wrong|Invalid)).*exists/],
    ['wrong code in the repair', () => repair('9999'), 400, /Invalid access code/],
    ['common password', () => register('Password1'), 400, /password is too common/],
    ['numeric, short password', () => register('271828'), 400, /contain at least 7 characters.*password is entirely numeric/],
    ['registered address', () => register('Fjordhund7', 'Anna@example.com'), 400, /user is already registered/],
  ];
  for (const [what, refused, status, words] of cases) {
    // All cases share one service, so a refused request must leave nothing behind that changes the
    // outcome of the next.
    const reply = await refused();
    assert.equal(reply.status, status, what);
    assert.match(JSON.stringify(reply.body), words, what);
  }

  // Taking away the right to arm gives 406 although the code is still good.
  panel.users[1]!.arm = false;
  assert.equal((await arm()).status, 406);
  // The right comes back in the same step as the new code, so the next refusal can only be due to
  // the code. The repair with 2580 then makes the same order pass.
  Object.assign(panel.users[1]!, { arm: true, user_code: '2580' });
  assert.match(JSON.stringify((await arm()).body), /Wrong credentials provided to CP/);
  assert.equal((await repair('2580')).status, 200);
  assert.equal((await arm()).status, 200);
});

// The panel itself is shared between accounts, while its name and its place in the list belong to
// each account. So Kari's order shows up in the events that Jonas reads, but her name for the
// panel and her removal of it don't reach him.
test('anyone with the right codes may add a panel, and it is theirs alone to name', async () => {
  const { ask, signIn, newestEvents } = start();
  const [kari, jonas] = [await signIn(KARI.email), await signIn(JONAS.email)];
  // She has to start without a panel, or the names below would prove nothing.
  assert.deepEqual((await ask('GET', '/panels/', { token: kari })).body.results, []);
  const control_panel = { mac: HOME.serial, remote_access_password: REMOTE_PASSWORD };
  await ask('POST', '/panels/', { token: kari, body: { name: "Anna's", user_code: USER_CODE, control_panel } });
  const names = async (token: string) => (await ask('GET', '/panels/', { token })).body.results.map(({ name }: { name: string }) => name);
  assert.deepEqual([await names(kari), await names(jonas)], [["Anna's"], ['Home']]);
  await ask('PATCH', `${PANEL}/areas/0/`, { token: kari, body: { state: 'arm', force: true } });
  assert.equal((await newestEvents(jonas))[0]!.text, 'House armed by Kari Lund');
  await ask('DELETE', `${PANEL}/`, { token: kari });
  assert.deepEqual([await names(kari), await names(jonas)], [[], ['Home']]);
});

test('pages lists from the newest on, without gap or repeat', async () => {
  const { ask, signIn } = start();
  const token = await signIn(ANNA.email);
  const seen: { id: number; created: string }[] = [];
  let page = 1;
  // The word 'first' only lets the loop begin; after that, the reply's own next decides. As page
  // goes up after each round, page > 3 means that at least three pages were read, such as 70 + 70
  // + 10 events.
  for (let next: string | null = 'first'; next; page++) {
    const { body } = await ask('GET', `${PANEL}/events/?page_size=70&page=${page}`, { token });
    seen.push(...body.results);
    next = body.next;
  }
  assert.ok(seen.length >= 150 && page > 3);
  // A set drops repeated ids, so equal sizes mean that no event came twice.
  assert.equal(new Set(seen.map(({ id }) => id)).size, seen.length);
  // ISO times sort as text in the order of time, so sorting and reversing gives newest first.
  assert.deepEqual(
    seen.map(({ created }) => created),
    seen
      .map(({ created }) => created)
      .sort()
      .reverse(),
  );
});

// The order of the cases matters. The kitchen window opens while the house is disarmed and is
// merely noted; the next case arms the house, which turns the bedroom window into a burglar alarm.
test('what happens outside the app is logged as the panel would', async () => {
  const { signIn, newestEvents, state, changed, clock } = start();
  const token = await signIn(ANNA.email);
  const { zones, areas, outputs } = state.panels[HOME.serial]!;
  const cases: [change: () => unknown, cid: number, text: string][] = [
    [() => (zones[3]!.state = true), 4010, 'Kitchen window opened'],
    [() => (areas[0]!.state = 'armed'), 3401, 'House armed by Jonas Berg'],
    [() => (zones[4]!.state = true), 1130, 'Burglar alarm: Bedroom window'],
    [() => (zones[8]!.state = true), 1154, 'Water leak: Bathroom floor'],
    [() => (outputs[5]!.state = false), 8052, 'Front door lock unlocked by Jonas Berg'],
  ];
  for (const [change, cid, text] of cases) {
    change();
    // The change above was made behind the service's back, so nothing is logged until this call
    // compares the state.
    changed();
    const [newest, second] = await newestEvents(token, 2);
    assert.deepEqual([newest!.cid, newest!.text], [cid, text]);
    // The event before must have another text, or one change would have been logged twice.
    assert.notEqual(second!.text, text);
    // Moves time on so that the next event is clearly newer than this one.
    clock.forward(1000);
  }
});

test('a picture can be taken, seen and deleted', async () => {
  const { ask, signIn } = start();
  const token = await signIn(ANNA.email);
  await ask('POST', `${PANEL}/zones/12/pictures/`, { token, body: { client_secret: SECRETS.clientSecret } });
  const newest = async () =>
    (await ask('GET', `${PANEL}/pictures/?page=1&page_size=1`, { token })).body.results[0] as { id: number; url: string; zone_name: string; type: number };
  const picture = await newest();
  assert.deepEqual([picture.zone_name, picture.type], ['Garden', 0]);
  const file = new URL(picture.url).pathname;
  // The file is fetched without a token, by its path alone, as an image view would do.
  const { type, body } = await ask('GET', file);
  // A PNG file begins with one byte that is no letter, followed by the letters PNG, hence bytes 1
  // to 3.
  assert.deepEqual([type, (body as Buffer).subarray(1, 4).toString()], ['image/png', 'PNG']);
  await ask('DELETE', `${PANEL}/pictures/${picture.id}/`, { token });
  assert.notEqual((await newest()).id, picture.id);
  // Deleting the picture has to take away the file too, not just the entry in the list.
  assert.equal((await ask('GET', file)).status, 404);
});

// A week in 60 steps makes 2 hours 48 minutes per step, so an hour later most of the points still
// stand at the same times. One of them is looked up by its time, as its index may have moved by
// one.
test('a climate series ends with the present value and keeps its past', async () => {
  const { ask, signIn, state, clock } = start();
  const token = await signIn(ANNA.email);
  const series = async () =>
    (await ask('GET', `${PANEL}/measurements/zone/13/interface/32533/?duration=1week`, { token })).body as {
      temperature: number;
      _id: { panel_time: string };
    }[];
  const before = await series();
  clock.forward(3_600_000);
  // Series give temperatures in hundredths of a degree and zones in degrees, so 1875 must appear
  // as 18.75 in the zone.
  state.panels[HOME.serial]!.climate[13]!.temperature = 1875;
  const after = await series();
  assert.equal(after[0]!.temperature, 1875);
  assert.equal((await ask('GET', `${PANEL}/zones/13/`, { token })).body.temperature, 18.75);
  // Record 5 is one of the fixed past points. Record 0 would not do, because it carries the time
  // of the request.
  const shared = after.find(({ _id }) => _id.panel_time === before[5]!._id.panel_time);
  assert.deepEqual(shared, before[5]);
});

test('a forgotten password is replaced through the mail', async () => {
  const { ask, signIn, outbox } = start();
  const old = await signIn(KARI.email);
  await ask('POST', '/auth/password/reset/', { body: { email: KARI.email } });
  // The link is followed inside the service: its host is dropped, while its query has to be kept
  // for the new password to be accepted.
  const { pathname, search } = new URL(String(outbox[0]!['link']));
  await ask('POST', pathname + search, { body: { password: 'Fjordhund7' } });
  assert.ok(await signIn(KARI.email, 'Fjordhund7'));
  // The old password must fail and the old token must end too, or a session opened with the old
  // password would live on.
  assert.equal(await signIn(KARI.email), undefined);
  assert.equal((await ask('GET', '/auth/user/', { token: old })).status, 401);
});
