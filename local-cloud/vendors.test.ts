// The app's own road to the vendors' clouds, over HTTP, from the sign-in to the logout.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { tail } from '#sdk/address';
import { VendorFacade } from '#sdk/facade';
import { serverTransport } from '#sdk/server-transport';
import { Cloud, portsFrom } from './cloud.ts';
import { SECOND } from './crow/areas.ts';
import { ANNA, CABIN, FLAT, HARBOUR, HOME, PASSWORD, USER_CODE, WORKSHOP, type System } from './home/home.ts';
import { SECRETS } from './home/secrets.ts';
import { digest } from './hub/hub-for-tests.ts';

const cloud = new Cloud(portsFrom(8391, 8400));
const sdk = new VendorFacade(serverTransport(address => address.replace('https:/', `http://localhost:${cloud.ports.clouds}`)));

before(() => cloud.start());
beforeEach(() => cloud.reset());
after(() => cloud.stop());

/** Replies of many kinds, read by the fields that the app relies on. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
const read = async (reply: Promise<unknown>): Promise<any> => reply;
const journal = (service: string) => cloud.traffic.journal.filter(entry => entry.service === service);

async function openCrow() {
  const body = { username: ANNA.email, password: PASSWORD, grant_type: 'password', client_id: SECRETS.clientId, client_secret: SECRETS.clientSecret };
  const { access_token: token } = (await sdk.authCrow({ body })) as { access_token: string };
  return { token, control_panel_mac: HOME.serial };
}

async function openHub() {
  const { sessionToken: token, userId } = await read(sdk.authAjax({ body: { email: ANNA.email, pw: digest(PASSWORD) } }));
  return { token: token as string, hub: { userId: userId as string, hubId: FLAT.serial } };
}

/** Servers of version 4 and older call things by other names. */
async function openPowerManage({ serial, server }: System) {
  const apiVersion = Math.max(...server!.versions.map(Number));
  const place = { url: server!.host, apiVersion };
  const { user_token: uToken } = await read(sdk.authTyco({ ...place, body: { email: ANNA.email, password: PASSWORD, app_id: 'xxxxxx' } }));
  const body =
    apiVersion > 4 ? { panel_serial: serial, user_code: USER_CODE, app_id: 'xxxxxx' } : { panel_web_name: serial, user_code: USER_CODE, app_type: 'XXXX' };
  const { session_token: sToken } = await read(sdk.panelLogin({ ...place, uToken, body }));
  return { ...place, uToken: uToken as string, sToken: sToken as string };
}

test('Crow: an area is armed after its exit delay, and the newest event names the person', async () => {
  const panel = await openCrow();
  const house = (await read(sdk.getAreas(panel))).find(({ name }: { name: string }) => name === 'House');
  await sdk.arm({ ...panel, output_id: house.id });
  assert.deepEqual(journal('crow').at(-1)!.body, { state: 'arm', force: true });
  assert.equal((await read(sdk.getAreaByID({ ...panel, output_id: house.id }))).state, 'arm in progress');
  cloud.clock.forward(house.exit_delay * SECOND);
  assert.equal((await read(sdk.getAreaByID({ ...panel, output_id: house.id }))).state, 'armed');
  assert.match((await read(sdk.getEvents({ ...panel, page: 1, pageSize: 1 }))).results[0].text, /House .*Anna Berg$/);

  await sdk.logoutCrow({ token: panel.token });
  await assert.rejects(sdk.getAreas(panel), { status: 401 });
});

test('hub: one group is armed alone, night mode is for all', async () => {
  const { token, hub } = await openHub();
  const groups = () => read(sdk.getHubInfo({ token, body: { ...hub, more: tail`groups` } }));
  const [first, second] = await groups();
  await sdk.setStateAjax({ token, body: { ...hub, state: 'ARM', groupId: first.id } });
  assert.deepEqual(
    (await groups()).map(({ state }: { state: string }) => state),
    ['ARMED', second.state],
  );
  await sdk.setStateAjax({ token, body: { ...hub, state: 'DISARM', groupId: first.id } });
  await sdk.setStateAjax({ token, body: { ...hub, state: 'NIGHT_MODE_ON' } });
  assert.match((await read(sdk.getHubInfo({ token, body: hub }))).state, /NIGHT_MODE_ON/);
});

for (const { system, addresses } of [
  { system: CABIN, addresses: ['9.0/auth', '9.0/panel/login', '9.0/status', '9.0/set_state', '9.0/status', '9.0/events', '9.0/logout', '9.0/status'] },
  { system: HARBOUR, addresses: ['8.0/auth', '8.0/panel/login', '8.0/status', '8.0/set_state', '8.0/status', '8.0/events', '8.0/logout', '8.0/status'] },
  { system: WORKSHOP, addresses: ['4.0/auth', '4.0/login', '4.0/status', '4.0/arm_home', '4.0/status', '4.0/events', '4.0/logout', '4.0/status'] },
]) {
  test(`PowerManage ${addresses[0]!.slice(0, 3)}: from the sign-in to the logout`, async () => {
    const panel = await openPowerManage(system);
    const state = async () => (await read(sdk.getTycoPanelStatusTyco(panel))).partitions[0];
    const { id, partition = id } = await state();
    await sdk.stayTyco({ ...panel, body: { partition, state: 'HOME', options: [] } });
    assert.match((await state()).state, /home/i);
    const events = await read(sdk.getEventsTyco({ ...panel, body: { lang: 'en' } }));
    assert.equal(events.at(-1).appointment, 'Anna Berg');
    await sdk.logoutTyco(panel);
    await assert.rejects(sdk.getTycoPanelStatusTyco(panel));
    assert.deepEqual(
      journal('powermanage').map(({ path }) => path.split('/rest_api/')[1]),
      addresses,
    );
  });
}

test('each cloud gets its own token, and no header of another one', async () => {
  const [crow, { token, hub }, panel] = [await openCrow(), await openHub(), await openPowerManage(CABIN)];
  cloud.traffic.journal = [];
  for (let round = 0; round < 2; round++) {
    await sdk.getZones(crow);
    await sdk.getHubInfo({ token, body: hub });
    await sdk.getDevicesTyco(panel);
  }
  const ours = /authorization|api-key|token|crow/;
  assert.deepEqual(
    cloud.traffic.journal.slice(3).map(({ service, caller, headers }) => [service, caller, headers.filter(name => ours.test(name)).sort()]),
    [
      ['crow', ANNA.email, ['authorization']],
      ['hub', ANNA.email, ['x-api-key', 'x-session-token']],
      ['powermanage', ANNA.email, ['session-token', 'user-token']],
    ],
  );
});

test('every call fails while its cloud is away or talks nonsense, and works again afterwards', async () => {
  const [crow, { token, hub }, panel] = [await openCrow(), await openHub(), await openPowerManage(CABIN)];
  const calls = [() => sdk.getZones(crow), () => sdk.getHubInfo({ token, body: hub }), () => sdk.getDevicesTyco(panel)];
  for (const [fault, status] of [
    [{ drop: true }, 0],
    [{ body: '<html>Soon back</html>' }, 200],
    [{ status: 503, body: {} }, 503],
  ] as const) {
    cloud.traffic.faults = [{ ...fault }];
    for (const call of calls) await assert.rejects(call(), { name: 'HttpFailure', status });
  }
  cloud.traffic.faults = [];
  for (const call of calls) assert.ok(await call());
});
