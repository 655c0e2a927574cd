import { EnvironmentInjector, createEnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import * as z from 'zod/mini';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { maybe } from '#core/records/list-of';
import { LoggerService } from '#core/screen/logger.service';
import { PANEL_PROVIDERS } from '#panel/providers';
import { tail } from '#sdk/address';
import { SdkService } from '#sdk/sdk.service';
import { frame, settle, told } from '#testing/page';
import { deviceRecord, groupRecord, hubRecord, userRecord } from './hub-changes.ts';
import { AjaxDevice, AjaxHubUser, AjaxRooms } from './hub-records.ts';
import { isSwitchedOn, switchSocket } from './hub-sockets.ts';
import { OpenHub } from './open-hub.ts';

type Body = Record<string, unknown> & { more: string };
const refusal = (status: number, message = '') => new HttpFailure('Refused', status, { message });

/** As its cloud has it. */
let cloud: Record<string, unknown>;
let hub: OpenHub;
const getHubInfo = vi.fn<(params: { body: Body }) => Promise<unknown>>();
const updateDeviceAjax = vi.fn<(params: { body: Body & { device: AjaxDevice } }) => Promise<void>>();
const groupUpdateInfo = vi.fn();
const updateUserAjax = vi.fn();
const updateHub = vi.fn();
const roomDelete = vi.fn();
const sendCommandToDeviceAjax = vi.fn();

const asked = () => getHubInfo.mock.calls.map(([{ body }]) => body.more);
const device = (id: string) => ({ id, deviceName: id.toUpperCase(), deviceType: id === 'a' ? 'Socket' : 'DoorProtect', whatever: { it: 'is' } });
const user = (id: string, hubBindingRole = 'USER', permissions: string[] = []) => ({ id, hubBindingRole, permissions });

beforeEach(async () => {
  const devices = ['c', 'a', 'e', 'b', 'd'].map(device);
  cloud = {
    '': { id: '00F1', name: 'Flat', state: 'DISARMED', firmware: 7 },
    rooms: [{ id: '1', roomName: 'Hall' }],
    groups: [{ id: '8', groupName: 'Indoors', bulkArmInvolved: true, bulkDisarmInvolved: true }],
    devices: devices.map(({ id, deviceType }) => ({ id, deviceType })),
    ...Object.fromEntries(devices.map(one => [`devices/${one.id}`, one])),
    users: [{ id: 'jonas' }, { id: 'anna' }],
    'users/anna': user('anna', 'MASTER', ['PRIVACY_ACCESS_SETTINGS']),
    'users/jonas': user('jonas'),
  };
  for (const call of [getHubInfo, updateDeviceAjax, groupUpdateInfo, updateUserAjax, updateHub, roomDelete, sendCommandToDeviceAjax])
    call.mockReset().mockResolvedValue(undefined);
  getHubInfo.mockImplementation(async ({ body }) => {
    await new Promise(resolve => setTimeout(resolve, 1));
    return structuredClone(cloud[body.more]);
  });
  updateDeviceAjax.mockImplementation(async ({ body }) => void (cloud[`devices/${String(body['deviceId'])}`] = body.device));
  const sdk = { getHubInfo, updateDeviceAjax, groupUpdateInfo, updateUserAjax, updateHub, roomDelete, sendCommandToDeviceAjax };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  await TestBed.inject(Store).write({ macAndName: 'Flat-ajax-00F1', ajaxToken: 'token', ajaxUID: 'anna' });
  hub = TestBed.inject(OpenHub);
});

describe('reading', () => {
  it('who asks meanwhile gets the same answer, but not after an order', async () => {
    const rooms = () => hub.read(tail`rooms`, AjaxRooms);
    const both = Promise.all([rooms(), rooms()]);
    await hub.order('roomDelete', { roomId: '1' });
    await Promise.all([rooms(), both]);
    expect(asked()).toEqual(['rooms', 'rooms']);
    expect(roomDelete.mock.lastCall).toMatchObject([{ token: 'token', body: { userId: 'anna', hubId: '00F1', roomId: '1' } }]);
  });

  it('a strange answer is no empty list', async () => {
    cloud['rooms'] = {};
    await expect(hub.read(tail`rooms`, AjaxRooms)).rejects.toThrow();
  });

  it('a view that lists devices has them at once, and the details of each as they come, the first ones first', async () => {
    cloud['devices'] = [...(cloud['devices'] as object[]).map(one => ({ ...one, deviceName: 'Listed' })), { id: 'f' }];
    cloud['devices/f'] = device('f');
    cloud['devices/c'] = undefined;
    const parts: AjaxDevice[][] = [];
    const rank = ({ id }: { id: string }) => (id === 'e' ? 0 : 1);
    const { found, failure } = await hub.devices(undefined, { show: part => parts.push(part), rank });
    expect(parts[0]!.map(({ id, isUnread }) => [id, isUnread])).toEqual(['a', 'b', 'c', 'd', 'e'].map(id => [id, true]));
    expect(asked().slice(0, 3)).toEqual(['devices', 'devices/e', 'devices/a']);
    expect(found.map(({ id, isUnread }) => (isUnread ? `${id}?` : id))).toEqual(['a', 'b', 'c?', 'd', 'e', 'f']);
    expect(failure).toBeDefined();
    expect(parts.at(-1)![0]).toBe(parts.at(-2)![0]); // a row that didn't change isn't drawn anew
  });

  it('names come from the list alone', async () => {
    cloud['devices'] = [
      { id: 'b', deviceName: 'Hall', deviceType: 'DoorProtect' },
      { id: 'a', deviceType: 'Socket' },
    ];
    expect((await hub.deviceNames()).found).toMatchObject([
      { id: 'a', deviceName: 'A' },
      { id: 'b', deviceName: 'Hall' },
    ]);
    expect(asked()).toEqual(['devices', 'devices/a']);
  });

  it('devices come whole and by their ids, a few at a time; people in the order of the hub', async () => {
    let [running, most] = [0, 0];
    const answer = getHubInfo.getMockImplementation()!;
    getHubInfo.mockImplementation(async params => {
      most = Math.max(most, ++running);
      return answer(params).finally(() => running--);
    });
    expect((await hub.devices()).found).toEqual(['a', 'b', 'c', 'd', 'e'].map(device));
    expect((await hub.devices(({ deviceType }) => deviceType === 'Socket')).found).toEqual([device('a')]);
    expect((await hub.list(tail`users`, AjaxHubUser)).found.map(({ id }) => id)).toEqual(['jonas', 'anna']);
    expect(most).toBe(3);
  });

  it.each([
    ['one that fails leaves the others', 500, 'abde', 6],
    ['too many requests end the reading', 429, '', 4],
  ])('%s', async (_, status, found, requests) => {
    const answer = getHubInfo.getMockImplementation()!;
    getHubInfo.mockImplementation(async params => {
      const { more } = params.body;
      if (more !== 'devices' && (status === 429 || more.endsWith('c'))) throw refusal(status);
      return answer(params);
    });
    const reading = hub.devices();
    if (found) expect(await reading).toMatchObject({ found: [...found].map(device), failure: { status } });
    else await expect(reading).rejects.toMatchObject({ status });
    expect(asked()).toHaveLength(requests);
  });

  it('who can’t be read stays among the users, as long as the hub lists them', async () => {
    const answer = getHubInfo.getMockImplementation()!;
    const all = (await hub.list(tail`users`, AjaxHubUser)).found;
    getHubInfo.mockImplementation(async params => {
      if (params.body.more === 'users/jonas') throw refusal(429);
      return answer(params);
    });
    expect(await hub.list(tail`users`, AjaxHubUser)).toMatchObject({ found: all, failure: { status: 429 } });
    cloud['users'] = [{ id: 'anna' }];
    expect((await hub.list(tail`users`, AjaxHubUser)).found.map(({ id }) => id)).toEqual(['anna']);
  });
});

it('a socket that was switched is no failure for who has gone on meanwhile', async () => {
  const page = createEnvironmentInjector(PANEL_PROVIDERS, TestBed.inject(EnvironmentInjector));
  const switching = switchSocket(page.get(OpenHub), 'a', true);
  page.destroy();
  await switching;
  expect(sendCommandToDeviceAjax).toHaveBeenCalledOnce();
});

it('a lost answer is looked up as the hub tells it, not as it was ordered just before', async () => {
  sendCommandToDeviceAjax.mockImplementation(async ({ body }: { body: { command: string } }) => {
    cloud['devices/a'] = { ...device('a'), switchState: [body.command === 'SWITCH_ON' ? 'SWITCHED_ON' : 'SWITCHED_OFF'] };
    if (body.command === 'SWITCH_ON') throw refusal(0);
  });
  await switchSocket(hub, 'a', false);
  await switchSocket(hub, 'a', true);
  expect(isSwitchedOn(await hub.read(tail`devices/a`, AjaxDevice))).toBe(true);
});

it('rights follow the latest readings; unknown is "no"', async () => {
  const { rights } = hub;
  const now = () => [rights.isMaster(), rights.may('PRIVACY_ACCESS_SETTINGS'), rights.canChange(), rights.lacks('MASTER')];
  expect(now()).toEqual([false, false, false, false]);
  await hub.hub();
  await settle();
  expect(now()).toEqual([true, true, true, false]);

  Object.assign(cloud, { '': { state: 'DISARMED_NIGHT_MODE_ON' }, 'users/anna': user('anna') });
  await hub.hub();
  await settle();
  expect(now()).toEqual([false, false, false, true]);

  // An answer from before comes late.
  cloud['users/anna'] = user('anna', 'MASTER');
  getHubInfo.mockImplementationOnce(async () => new Promise(resolve => setTimeout(() => resolve(user('anna')), 20)));
  const late = hub.readRights();
  await hub.order('roomDelete', { roomId: '1' });
  await hub.readRights();
  await late;
  expect(rights.isMaster()).toBe(true);
});

describe('changing a record', () => {
  const rename = (deviceName: string) => hub.change(deviceRecord('b'), fresh => ({ ...fresh, deviceName }));
  const stored = () => cloud['devices/b'];

  it('two changes at once both arrive, with what others changed and what no page knows', async () => {
    cloud['devices/b'] = { ...device('b'), roomId: '2' };
    const [renamed] = await Promise.all([rename('Balcony door'), hub.change(deviceRecord('b'), fresh => ({ ...fresh, armDelaySeconds: 30 }))]);
    expect(renamed).toMatchObject({ deviceName: 'Balcony door', roomId: '2' });
    expect(stored()).toEqual({ ...device('b'), deviceName: 'Balcony door', roomId: '2', armDelaySeconds: 30 });
  });

  it('a refused one is gone, and the next goes out', async () => {
    updateDeviceAjax.mockRejectedValueOnce(refusal(409, 'WRONG_STATE'));
    const refused = rename('Balcony door');
    const next = hub.change(deviceRecord('b'), fresh => ({ ...fresh, armDelaySeconds: 30 }));
    await expect(refused).rejects.toMatchObject({ status: 409 });
    await next;
    expect(stored()).toEqual({ ...device('b'), armDelaySeconds: 30 });
  });

  it.each([
    ['done', true],
    ['not done', false],
  ])('when the answer is lost, the hub says whether it is %s', async (_, isDone) => {
    updateDeviceAjax.mockImplementationOnce(async ({ body }) => {
      if (isDone) cloud['devices/b'] = { ...body.device, temperature: 21 };
      throw refusal(0);
    });
    const change = rename('Balcony door');
    if (isDone) expect(await change).toMatchObject({ deviceName: 'Balcony door', temperature: 21 });
    else await expect(change).rejects.toMatchObject({ status: 0 });
  });

  it('what nobody can read goes back as it came', async () => {
    const odd = { ...user('jonas'), permissions: ['ARM', 7], hubBindingRole: null, groupsPermissions: 'none', more: [{ id: null }] };
    cloud['users/jonas'] = odd;
    const known = z.looseObject({ permissions: maybe(z.array(z.string())), groupsPermissions: maybe(z.array(z.string())) });
    await hub.change({ ...userRecord('jonas'), schema: known }, fresh => ({ ...fresh, permissions: [...(fresh.permissions ?? []), 'PANIC'] }));
    expect(updateUserAjax.mock.lastCall).toMatchObject([{ body: { user: { ...odd, permissions: ['ARM', 7, 'PANIC'] } } }]);
  });

  it('each kind is sent as its cloud wants it', async () => {
    await hub.change(hubRecord, fresh => ({ ...fresh, name: 'Home' }));
    await hub.change(groupRecord('8'), fresh => ({ ...fresh, bulkArmInvolved: false }));
    await hub.change(userRecord('jonas'), fresh => ({ ...fresh, permissions: ['ARM'] }));
    const bodyOf = (call: typeof updateHub) => (call.mock.lastCall as [{ body: object }])[0].body;
    expect(bodyOf(updateHub)).toMatchObject({ body: { id: '00F1', name: 'Home', state: 'DISARMED', firmware: 7 } });
    expect(bodyOf(groupUpdateInfo)).toMatchObject({
      groupId: '8',
      groupName: 'Indoors',
      additionalBodyData: { bulkArmInvolved: false, bulkDisarmInvolved: true },
    });
    expect(bodyOf(updateUserAjax)).toMatchObject({ boundUserId: 'jonas', user: { ...user('jonas'), permissions: ['ARM'] } });
    await expect(hub.change(groupRecord('9'), fresh => fresh)).rejects.toMatchObject({ status: 404 });
  });
});

it.each([
  ['the reason that the cloud gives', refusal(409, 'RECEIVER_OFFLINE'), 'Hub is offline'],
  ['something, when it gives none', refusal(500), 'Something went wrong'],
])('a failure is told once, by whoever gets it: %s', async (_, failure, text) => {
  roomDelete.mockRejectedValue(failure);
  const logger = TestBed.inject(LoggerService);
  const caught = await hub.order('roomDelete', { roomId: '1' }).catch((error: unknown) => error);
  logger.tell(caught);
  logger.tell(caught, 'ERRORMESSAGE');
  expect(told().toasts).toEqual([text]);
  expect(told().log).toHaveLength(1);
});
