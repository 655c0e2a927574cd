/*
 * Drives the simulated camera platform in-process: requests go straight to the service's handle
 * method, so no port is opened. Signed calls pass through ask, which returns either the data or
 * the refusal code, and tokensOf builds on it to get an app token and a panel token. Each test
 * starts from a reset cloud and then acts on the shared state. Wake-ups, updates and formatting
 * are driven by moving the cloud's clock forward, while the live pictures run on real timers.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { beforeEach, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { Cloud, portsFrom } from '../cloud.ts';
import { SECRETS } from '../home/secrets.ts';
import type { Call } from '../service.ts';
import type { CameraCloud } from './cameras.ts';

/**
 * Names of panel accounts, not openids. The first may use all three cameras below; the second is
 * the stranger whose requests are refused.
 */
const [HOME, FLAT] = ['001D94061A01', '00F1A701'];
const [LIVING_ROOM, GARDEN, DOORBELL] = ['7A0C1LIV0001', '7A0C2YRD0002', '7A0C3BEL0003'];
const cloud = new Cloud(portsFrom(0, 0)); // never listens
// The tests rename cameras, empty the tokens and start timers, so none may inherit the state of
// another.
beforeEach(() => cloud.reset());
/**
 * A function, so that the service is looked up at each use and not held across a reset.
 */
const service = () => cloud.service<CameraCloud>('cameras');

const call = async (host: string, path: string, body?: object) => {
  const request: Call = { method: body ? 'POST' : 'GET', host, path, query: new URLSearchParams(), headers: {}, body };
  return service().handle(request);
};

/** A signed request; the answer's `data`, or the code of the refusal. */
async function ask(method: string, params: object = {}, secret = SECRETS.cameraAppSecret) {
  // The envelope check wants a time of exactly ten digits. The secret is a parameter so that a
  // test can produce a wrong signature.
  const system = { ver: '1.0', appId: SECRETS.cameraAppId, time: '1798808400', nonce: 'n' };
  const sign = createHash('md5').update(`time:${system.time},nonce:n,appSecret:${secret}`).digest('hex');
  const reply = await call('cameras.example.com:443', `/openapi/${method}`, { system: { ...system, sign }, params, id: 'i' });
  // A method that succeeds without data yields undefined here, which is what a successful rename
  // is compared with below.
  const { code, data } = (reply.body as { result: { code: string; data?: unknown } }).result;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- each method has its own answer
  return (code === '0' ? data : code) as any;
}

async function tokensOf(account: string): Promise<{ admin: string; own: string }> {
  // The app's token has to come first, because both calls after it refuse a panel's token.
  const { accessToken: admin } = await ask('accessToken');
  const { openid } = await ask('getOpenIdByAccount', { token: admin, account });
  return { admin, own: (await ask('subAccountToken', { token: admin, openid })).accessToken };
}

test('only signed requests with a living token reach a camera, and only those of its own panels', async () => {
  assert.equal(await ask('accessToken', {}, 'wrong'), 'SN1001');
  const { admin, own } = await tokensOf(HOME);
  const { own: ofFlat } = await tokensOf(FLAT);
  const { count, deviceList } = await ask('subAccountDeviceList', { token: own, pageNo: 1, pageSize: 2 });
  // The count is 3 although the page holds 2, since it is taken before paging.
  assert.deepEqual([count, deviceList.map(({ deviceId }: { deviceId: string }) => deviceId)], [3, [LIVING_ROOM, GARDEN]]);
  const rename = (token: string) => ask('modifyDeviceName', { token, deviceId: LIVING_ROOM, channelId: null, name: 'Lounge' });
  // Array elements are evaluated in order: the refused rename, the permitted one, then the name it
  // left behind. With channelId null the camera itself is renamed, not a channel.
  assert.deepEqual([await rename(ofFlat), await rename(own), service().state.devices[LIVING_ROOM]!.name], ['OP1009', undefined, 'Lounge']);
  assert.equal(await ask('restartDevice', { token: own, deviceId: LIVING_ROOM }), 'OP1009');
  assert.equal(await ask('createSubAccount', { token: admin, account: HOME }), 'SUB1010');
  Object.assign(service().state, { tokens: {} });
  assert.equal(await rename(own), 'TK1002');
});

test('a sleeping doorbell wakes up, and shows live pictures until nobody looks', async () => {
  const { admin, own } = await tokensOf(HOME);
  const live = (token = own) => call('camera-phone.example.com', '/live', { token, deviceId: DOORBELL, channelId: '0' });
  await ask('wakeUpDevice', { token: admin, deviceId: DOORBELL, url: '/device/wakeup' });
  // Waking takes 6000 ms after the request, so 7000 is enough for the camera to be online.
  cloud.clock.forward(7000);
  assert.equal((await ask('deviceOnline', { token: own, deviceId: DOORBELL })).onLine, '1');
  assert.equal((await live((await tokensOf(FLAT)).own)).status, 403);

  const pictures: Buffer[] = [];
  for await (const picture of (await live()).body as AsyncIterable<Buffer>) {
    // The first four bytes hold the length of the rest. A PNG begins with one byte before its
    // letters, hence offset 5.
    assert.deepEqual([picture.readUInt32BE(0), picture.toString('latin1', 5, 8)], [picture.length - 4, 'PNG']);
    assert.equal(Object.keys(service().state.viewers).length, 1);
    // Leaving the loop destroys the stream, which ends the generator behind it and lets it remove
    // its viewer.
    if (pictures.push(picture) === 2) break;
  }
  assert.notDeepEqual(pictures[0], pictures[1]);
  // Real time, longer than the 150 ms pause between two pictures, so a generator still waiting
  // there can finish.
  await wait(400);
  assert.deepEqual(service().state.viewers, {});
});

test('an update runs, and ends with the new version; a formatted card is empty', async () => {
  const { admin, own } = await tokensOf(HOME);
  const about = { deviceId: LIVING_ROOM };
  await ask('upgradeDevice', { token: own, ...about });
  const steps = [];
  // The times add up to 3000, 15,000 and 27,000 ms. Downloading lasts until 12,000 and upgrading
  // until 24,000, so each step lands in another phase.
  for (const time of [3000, 12_000, 12_000]) {
    cloud.clock.forward(time);
    steps.push((await ask('upgradeProcessDevice', { token: admin, ...about })).status);
  }
  assert.deepEqual(steps, ['downloading', 'upgrading', 'idle']);
  const [{ canBeUpgrade, version }] = (await ask('deviceVersionList', { token: own, deviceIds: LIVING_ROOM })).deviceVersionList;
  assert.deepEqual([canBeUpgrade, version], [false, '2.820.0000000.3.R']);

  await ask('recoverSDCard', { token: own, ...about });
  assert.equal((await ask('deviceSdcardStatus', { token: own, ...about })).status, 'recovering');
  // Formatting takes 8000 ms, so it is over by now.
  cloud.clock.forward(9000);
  assert.equal((await ask('deviceStorage', { token: own, ...about })).usedBytes, 0);
});
