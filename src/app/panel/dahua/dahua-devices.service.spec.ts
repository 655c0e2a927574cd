import { EnvironmentInjector, createEnvironmentInjector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Http, type HttpRequest } from '#platform/network/http';
import { Homes } from '#core/homes/homes';
import { OddRecords } from '#core/reading/load';
import { FirebaseService } from '#core/records/firebase.service';
import { frame, told } from '#testing/page';
import { asReceived, type DahuaDevice } from './camera-records.ts';
import { DahuaDevicesService } from './dahua-devices.service.ts';
import { DahuaSDKService } from './dahua-sdk.service.ts';

type Answer = unknown | ((params: Record<string, unknown>) => unknown);

/** Answers of the platform by method; a text is the code of a refusal. */
let answers: Record<string, Answer>;
let asked: string[];
const ensureMayWatch = vi.fn(async () => undefined as void);
const record = { devices: ['old'], get: vi.fn(), save: vi.fn() };

const platform = async ({ address, body }: HttpRequest) => {
  const method = address.split('/').at(-1)!;
  asked.push(method);
  const answer = answers[method];
  const data = typeof answer === 'function' ? answer((body as { json: { params: object } }).json.params) : answer;
  return { result: typeof data === 'string' ? { code: data, msg: `Refused with ${data}` } : { code: '0', msg: 'OK', data } };
};

function cameras(panel = 'HOME'): DahuaDevicesService {
  if (!asked.length) {
    const firebase = {
      getDahuaDeviceByPanel: record.get,
      saveOrUpdateDahuaDevice: async (panel: string, edit: (devices: readonly string[]) => string[]) => {
        const devices = edit(record.devices);
        await record.save(panel, devices);
        record.devices = devices;
      },
    };
    TestBed.configureTestingModule({
      providers: [
        ...frame(),
        { provide: Http, useValue: { send: platform } },
        { provide: FirebaseService, useValue: firebase },
        { provide: Homes, useValue: { ensureMayWatch } },
      ],
    });
  }
  return TestBed.runInInjectionContext(() => new DahuaDevicesService(async () => panel));
}

/** A platform that lists so many cameras, and says that it has `count`. */
const listing =
  (length: number, count = length) =>
  (params: Record<string, unknown>) => {
    const all = Array.from({ length }, (_, index) => ({ deviceId: `C${index}`, name: '', channels: [] }));
    const [page, size] = [Number(params['pageNo']), Number(params['pageSize'])];
    return { count, deviceList: all.slice((page - 1) * size, page * size) };
  };
const ids = (length: number) => Array.from({ length }, (_, index) => `C${index}`);

beforeEach(() => {
  asked = [];
  let tokens = 0;
  const token = () => ({ accessToken: `token-${++tokens}` });
  answers = {
    accessToken: token,
    subAccountToken: token,
    createSubAccount: 'SUB1010',
    getOpenIdByAccount: { openid: 'open' },
    subAccountDeviceList: listing(25),
  };
  record.devices = ['old'];
  record.get.mockReset().mockImplementation(async () => ({ devices: record.devices }));
  record.save.mockReset().mockResolvedValue(undefined);
});

it('lists all cameras in their order and in the record of the panel; who comes back waits for no token', async () => {
  const service = cameras();
  const { found, failure } = await service.getDevicesList();
  expect([found.map(({ deviceId }) => deviceId), failure]).toEqual([ids(25), undefined]);
  await service.recorded;
  expect(record.save).toHaveBeenCalledWith('HOME', ids(25));
  asked = ['reopened'];
  await cameras().getDevicesList();
  expect(asked.slice(1)).toEqual(['subAccountDeviceList', 'subAccountDeviceList', 'subAccountDeviceList']);
});

it('leaves the record alone when cameras are missing in the answer', async () => {
  answers['subAccountDeviceList'] = listing(12, 15);
  const { found, failure } = await cameras().getDevicesList();
  expect([found.length, !!failure, record.save.mock.calls.length]).toEqual([12, true, 0]);
});

it('shows a camera with all that can be understood, and keeps the others in the record', async () => {
  const odd = { deviceId: 7, name: null, status: null, channels: [{ channelId: 0, channelName: 5, status: 'online' }, { channelName: 'Gate' }] };
  answers['subAccountDeviceList'] = { count: '3', deviceList: [odd, null, { deviceId: 'C1', channels: null }] };
  const service = cameras();
  const { found, failure } = await service.getDevicesList();
  const shown = found.map(({ deviceId, status, channels }) => [deviceId, status, channels.map(({ channelId, channelName }) => channelId + channelName)]);
  expect([shown, failure]).toEqual([
    [
      ['7', '', ['05']],
      ['C1', '', []],
    ],
    expect.any(OddRecords),
  ]);
  await service.recorded;
  expect(record.devices.sort()).toEqual(['7', 'C1', 'old']);
  expect(asReceived({ ...found[0]!, status: 'online' })).toEqual({ ...odd, status: 'online' });
});

it("keeps the others' alarms when one camera stands in a stranger's list", async () => {
  answers['subAccountDeviceList'] = listing(4);
  record.devices = ['C0', 'gone'];
  record.save.mockImplementation(async (_panel: string, devices: string[]) => {
    if (devices.includes('C2')) throw Object.assign(new Error('No'), { code: 'permission-denied' });
  });
  const service = cameras();
  await service.getDevicesList();
  await service.recorded;
  expect(record.devices).toEqual(['C0', 'C1', 'C3']);
});

it('leaves a camera in the record that another phone has entered meanwhile', async () => {
  answers['subAccountDeviceList'] = (params: Record<string, unknown>) => {
    record.devices = ['old', 'new'];
    return listing(1)(params);
  };
  const service = cameras();
  await service.getDevicesList();
  await service.recorded;
  expect(record.devices).toEqual(['new', 'C0']);
});

it('shows the cameras although their record cannot be written', async () => {
  record.save.mockRejectedValue(new Error('offline'));
  const service = cameras();
  expect((await service.getDevicesList()).failure).toBeUndefined();
  await service.recorded;
  expect(told().log).toEqual([expect.objectContaining({ title: 'offline' })]);
});

it.each(['TK1002', 'SUB1008'])('renews what has run out (%s) once for all that ask, and gives up after two repeats', async code => {
  const service = cameras();
  await service.getDevicesList();
  asked = ['again'];
  let valid = 'token-4';
  answers['deviceOnline'] = ({ token }: Record<string, unknown>) => (token === valid ? { onLine: '1' } : code);
  const online = () => service.ask(sdk => sdk.deviceOnline('C1'));
  expect(await Promise.all([online(), online()])).toEqual([{ onLine: '1' }, { onLine: '1' }]);
  expect(asked.filter(method => method === 'accessToken')).toHaveLength(1);
  valid = 'none';
  await expect(online()).rejects.toMatchObject({ code });
  expect(asked.filter(method => method === 'deviceOnline')).toHaveLength(4 + 3);
});

it('goes on after a preparation that broke off, though its token has run out since then', async () => {
  const createSubAccount = answers['createSubAccount'];
  answers['createSubAccount'] = 'OP1000';
  const service = cameras();
  await expect(service.openid()).rejects.toMatchObject({ code: 'OP1000' });
  answers['createSubAccount'] = ({ token }: Record<string, unknown>) => (token === 'token-1' ? 'TK1002' : createSubAccount);
  expect(await service.openid()).toBe('open');
});

it('searches the account page by page when it cannot be looked up', async () => {
  const pages = [50, 50, 20].map((length, page) => Array.from({ length }, (_, index) => ({ account: `P${page}-${index}`, openid: `open-${page}-${index}` })));
  answers['getOpenIdByAccount'] = 'OP1000';
  answers['listSubAccount'] = ({ pageNo }: Record<string, unknown>) => ({ total: 120, accounts: pages[Number(pageNo) - 1] ?? [] });
  expect(await cameras('P1-7').openid()).toBe('open-1-7');
  asked = ['other panel'];
  await expect(cameras('NOBODY').openid()).rejects.toThrow('NO_SUBACCOUNT');
  expect(asked.filter(method => method === 'listSubAccount')).toHaveLength(3);
  await expect(cameras('').openid()).rejects.toThrow('NOTHING_TO_CREATE');
});

it('asks the platform nothing for somebody whose home it is not', async () => {
  const service = cameras();
  await service.openid();
  const before = asked.length;
  ensureMayWatch.mockRejectedValueOnce(new Error('foreign'));
  await expect(service.getDevicesList()).rejects.toThrow('foreign');
  expect(asked).toHaveLength(before);
});

it.each(['asking whose home it is', 'the player starts'])('opens no live picture for who goes to another home while %s', async moment => {
  const start = vi.spyOn(DahuaSDKService.prototype, 'initializeSDK').mockResolvedValue();
  const play = vi.spyOn(DahuaSDKService.prototype, 'openDevicePlay').mockReset().mockResolvedValue('');
  cameras();
  const panel = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  const service = runInInjectionContext(panel, () => new DahuaDevicesService(async () => 'HOME'));
  const open = () => service.openDevicePlay({ deviceId: 'C0', received: {} } as DahuaDevice, { channelId: '0', channelName: '', status: 'online' });
  await open();
  expect(play).toHaveBeenCalledTimes(1);
  (moment === 'the player starts' ? start : ensureMayWatch).mockImplementationOnce(async () => panel.destroy());
  await open();
  expect(play).toHaveBeenCalledTimes(1);
});
