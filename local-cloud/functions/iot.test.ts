/*
 * Drives the Z-Wave gateway through the app's own request code, with a clock that the tests move
 * by hand. `start` builds a fresh cloud and helpers around it: `ask` sends a request, and
 * `reportOn` and `node` read what the gateway wrote to its documents. A test typically checks the
 * immediate acknowledgement, moves the clock past a delay, and then looks for the report or the
 * changed device. Nothing that the gateway does later happens until `clock.forward` is called.
 */
import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import type { HttpRequest } from '#platform/network/http-request';
import { SETTINGS } from '#platform/settings';
import { sendRequest } from '#sdk/request';
import type { RequestName } from '#sdk/requests';
import { PROJECT } from '../backend/project.ts';
import { claimsOf, newSession } from '../backend/tokens.ts';
import type { Data } from '../backend/values.ts';
import { Cloud, portsFrom } from '../cloud.ts';
import { ANNA, CABIN, HARBOUR, KARI, type Person } from '../home/home.ts';
import { GATEWAY } from '../home/zwave.ts';
import { neededRequests } from '../needed-requests.ts';
import type { Service } from '../service.ts';

const clouds: Cloud[] = [];
// `splice(0)` empties the list while handing over its clouds, so each clock is reset once, after
// the test that started it.
afterEach(() => clouds.splice(0).forEach(cloud => cloud.clock.reset()));

/** The gateway of "Cabin", asked by the app's own requests. */
function start() {
  const cloud = new Cloud(portsFrom(0, 0)); // never listens
  clouds.push(cloud);
  const { clock, backend } = cloud;
  const tokenOf = ({ uid }: Person) => (newSession(backend.auth.accounts.get(uid)!, 'password') as { idToken: string }).idToken;

  // Takes the place of the network: the app's request becomes a call to the functions service.
  // Like a real transport it fails on a status of 400 or more, with the reply's body as the
  // message, so the tests can match on its text. Otherwise it unwraps `data`.
  const send = async ({ method, address, headers, body }: HttpRequest): Promise<unknown> => {
    const { hostname, pathname, searchParams } = new URL(address);
    const call = {
      method,
      host: hostname,
      path: pathname,
      query: searchParams,
      headers: { authorization: headers['Authorization'] },
      body: (body as { json: unknown }).json,
    };
    const reply = await cloud.service<Service>('functions').handle(call);
    if ((reply.status ?? 200) >= 400) throw new Error(JSON.stringify(reply.body));
    return (reply.body as { data: unknown }).data;
  };
  const ask = (name: RequestName, body: object, person = ANNA): Promise<{ status: string; id: string }> =>
    sendRequest(name, { idToken: tokenOf(person), body }, { isPhone: false, send }) as Promise<{ status: string; id: string }>;

  const mirror = (part: string): Data[] =>
    Object.entries(backend.documents.all()).flatMap(([path, data]) => (path.startsWith(`ZwaveData/${GATEWAY}/${part}/`) ? [data] : []));
  /** What the gateway reported about a request. */
  const reportOn = (id: string) => mirror('events').find(event => event['id'] === id) as { type: string; data: Data } | undefined;
  // Finds removed devices too, because their documents stay in the mirror with `removed` set.
  const node = (id: string) => mirror('devices').find(device => device['id'] === `node-${id}`)!;
  return { cloud, clock, tokenOf, send, ask, reportOn, node, mirror };
}

test('a command is acknowledged first, and its outcome arrives in the mirror', async () => {
  const { ask, clock, reportOn, node } = start();
  const off = await ask('controlNodeBinarySwitch', { panelId: CABIN.serial, ifd: '401', value: 0 });
  assert.equal(off.status, 'success');
  // The order is accepted but not yet carried out: an awake device answers after 700 ms, and the
  // clock has not moved.
  assert.match(JSON.stringify(node('4')), /"state":"255"/);
  clock.forward(1000);
  assert.match(JSON.stringify(node('4')), /"state":"0"/);
  // Spreading the actual event into the expected one fills in its id and creation time, so that
  // just `type` and `data` are really compared.
  assert.deepEqual(reportOn(off.id), {
    ...reportOn(off.id),
    type: 'REQUEST_RESPONSE',
    data: { status: 'success', request: { data: { ifd: '401', value: 0 } } },
  });

  const unlock = await ask('controlNodeDoorLock', { panelId: CABIN.serial, ifd: '601', value: 0 });
  const openDoor = await ask('controlNodeDoorLock', { panelId: CABIN.serial, ifd: '701', value: 255 });
  const asleep = await ask('controlNodeBinarySwitch', { panelId: CABIN.serial, ifd: '801', value: 255 });
  // After 1000 ms the two locks have answered, one with success and one with an error. The switch
  // 801 is asleep and needs 4000 ms, so there is no report on it yet.
  clock.forward(1000);
  assert.match(JSON.stringify(node('6')), /"dlck_op":\{"mode":"0","cond":"3"/);
  assert.deepEqual(
    [unlock, openDoor, asleep].map(({ id }) => reportOn(id)?.data['status']),
    ['success', 'error', undefined],
  );
  // Brings the total to 5000 ms, past the 4000 ms that a sleeping device takes.
  clock.forward(4000);
  assert.equal(reportOn(asleep.id)?.data['status'], 'success');
  // Carrying out the order also wrote a real time, so the device no longer counts as asleep.
  assert.doesNotMatch(JSON.stringify(node('8')), /"utime":"0"/);
});

test('some devices take their time, and of some nobody hears again', async () => {
  const { ask, clock, reportOn, node } = start();
  const sleeping = await ask('controlNodeDoorLock', { panelId: CABIN.serial, ifd: '1301', value: 0 });
  const lost = await ask('controlNodeBinarySwitch', { panelId: CABIN.serial, ifd: '1401', value: 255 });
  // The checks at 19 and 21 seconds enclose this lock's own delay, which replaces the usual 700 or
  // 4000 ms.
  clock.forward(19_000);
  assert.equal(reportOn(sleeping.id), undefined);
  clock.forward(2000);
  assert.equal(reportOn(sleeping.id)?.data['status'], 'success');
  assert.match(JSON.stringify(node('13')), /"mode":"0","cond":"3"/);
  clock.forward(100_000);
  // Even after 121 seconds there is no report at all, not even an error, so whoever waits for one
  // needs a time limit of their own.
  assert.equal(reportOn(lost.id), undefined);
});

test('devices join, leave and can be given up', async () => {
  const { ask, clock, reportOn, node, mirror } = start();
  const change = (type: string) => ask('addRemoveDevice', { gatewayId: CABIN.serial, type });
  const count = () => mirror('devices').filter(({ removed }) => !removed).length;
  const before = count();

  // The abort clears the pending operation. Ten seconds is well past the 4 seconds for the button,
  // so a device that still joined would show up in the count.
  const aborted = await change('add');
  await ask('abortAction', { gatewayId: CABIN.serial });
  clock.forward(10_000);
  assert.deepEqual([reportOn(aborted.id), count()], [undefined, before]);

  const added = await change('add');
  clock.forward(5000);
  const joined = reportOn(added.id)!.data['device_id'] as string;
  assert.deepEqual([reportOn(added.id)!.type, count()], ['ADD_DEVICE', before + 1]);
  const removed = await change('remove');
  // Covers two delays: the report comes after 4000 ms, and the device is marked as removed another
  // 700 ms later.
  clock.forward(5000);
  assert.deepEqual([reportOn(removed.id)!.data['device_id'], node(joined)['removed']], [joined, true]);

  // Device 9 has failed and may be given up; device 4 still works, so the same request ends in an
  // error and leaves it in place.
  const [failed, working] = await Promise.all(['9', '4'].map(deviceId => ask('removeFailedDevice', { gatewayId: CABIN.serial, deviceId })));
  clock.forward(5000);
  assert.deepEqual(
    [reportOn(failed!.id)!.data['status'], node('9')['removed'], reportOn(working!.id)!.data['status'], node('4')['removed']],
    ['success', true, 'error', false],
  );
});

test('a panel gets a gateway when a member asks for it', async () => {
  const { clock, tokenOf, send, ask } = start();
  const place = { gatewayId: HARBOUR.serial, type: 'add' };
  const install = (person: Person) => {
    // The id is written out with its `gw-` prefix, the form in which the function compares it with
    // the serial numbers of the systems.
    const json = { action: 'ZWAVE_INSTALL', gatewayId: `gw-${HARBOUR.serial}`, step: 'SCHEDULE', distributor: 'North' };
    return send({ method: 'POST', address: SETTINGS.zwaveInstall, headers: { Authorization: `Bearer ${tokenOf(person)}` }, body: { json } });
  };
  // Membership is checked first, so Kari is refused for lack of permission although no gateway
  // exists yet.
  await assert.rejects(install(KARI), /Permission denied/);
  await assert.rejects(ask('addRemoveDevice', place), /NOT_FOUND/);
  assert.deepEqual(await install(ANNA), { status: 'success' });
  // The record exists as soon as the installation is asked for, but it stays unconnected for 4
  // seconds. Hence the error changes from NOT_FOUND to this one.
  await assert.rejects(ask('addRemoveDevice', place), /is not connected/);
  clock.forward(5000);
  assert.equal((await ask('addRemoveDevice', place)).status, 'success');
});

test('answers every request of the screens, and only members', async () => {
  const { cloud, ask, tokenOf } = start();
  // One body with the fields of the various requests, so that the loop can send it under each
  // name.
  const place = { panelId: CABIN.serial, gatewayId: CABIN.serial, ifd: '401', value: 255, type: 'add', deviceId: '9' };
  const names = neededRequests('Zware');
  // Without this check an empty list would let the loop pass without testing anything.
  assert.equal(names.length, 5);
  for (const name of names) {
    assert.equal((await ask(name, place)).status, 'success', name);
    await assert.rejects(ask(name, place, KARI), /Permission denied/);
  }
  await assert.rejects(ask('controlNodeBinarySwitch', { ...place, panelId: HARBOUR.serial }), /"5 NOT_FOUND: A device with the name/);
  const gateway = `ZwaveData/${GATEWAY}`;
  cloud.backend.documents.set(gateway, { ...cloud.backend.documents.get(gateway), connected: false });
  await assert.rejects(ask('addRemoveDevice', place), /is not connected\."/);

  const parent = `projects/${PROJECT}/databases/(default)/documents/${gateway}`;
  const list = (person: Person) =>
    cloud.backend.documents.read({ targetId: 0, query: { parent, structuredQuery: { from: [{ collectionId: 'devices' }] } } }, claimsOf(tokenOf(person)));
  // The clock has not moved in this test, so the requests sent above have not added or removed a
  // device.
  assert.equal(list(ANNA).length, 10);
  assert.throws(() => list(KARI), /No permission/);
});
