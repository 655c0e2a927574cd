import type { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { firstValueFrom } from 'rxjs';
import { Http, type HttpRequest } from '#platform/network/http';
import { CameraPhone, NO_CAMERAS } from '#platform/phone/camera-phone';
import { SETTINGS } from '#platform/settings';
import { DahuaSDKService } from './dahua-sdk.service.ts';

const { cameraAppId, cameraAppSecret, cameraPlatformUrl } = SETTINGS;
const send = vi.fn<(request: HttpRequest) => Promise<unknown>>();

function service(providers: Provider[] = []): DahuaSDKService {
  TestBed.configureTestingModule({ providers: [{ provide: Http, useValue: { send } }, ...providers] });
  const sdk = TestBed.runInInjectionContext(() => new DahuaSDKService());
  sdk.setAdminToken('admin');
  sdk.setSubAccountToken('open-1', 'own');
  return sdk;
}

beforeEach(() => send.mockReset());

describe('with the plugin of a phone', () => {
  /** Notes what it is asked; each answer is the text for its success or failure callback. */
  function plugin(answers: Record<string, { told?: string; failed?: string }>): unknown[][] {
    const calls: unknown[][] = [];
    const operation = (name: string) =>
      vi.fn((...values: unknown[]) => {
        const [told, failed] = values.splice(-2) as ((text?: string) => void)[];
        calls.push([name, ...values]);
        if (answers[name]!.failed === undefined) told!(answers[name]!.told);
        else failed!(answers[name]!.failed);
      });
    vi.stubGlobal('DahuaSDK', Object.fromEntries(Object.keys(answers).map(name => [name, operation(name)])));
    return calls;
  }

  it('gives it the token first, then the arguments, records as JSON', async () => {
    const calls = plugin({
      initialize: {},
      deviceOnline: { told: '{"onLine":"1"}' },
      addDeviceToSubAccount: {},
      openDevicePlay: { told: 'closed' },
      connectPhoneToWifi: { told: 'joined' },
      listenForSearchedDevices: { told: '{"byInitStatus":3}' },
    });
    const sdk = service();
    const camera = { deviceId: 'A' };
    await sdk.initializeSDK();
    expect(await sdk.deviceOnline('A')).toEqual({ onLine: '1' });
    expect(await sdk.addDeviceToSubAccount('A', 'open-1')).toBeUndefined();
    await sdk.openDevicePlay(camera, '0', true, false);
    expect(await sdk.connectPhoneToWifi('Home', 'secret')).toBe('joined');
    const seen = vi.fn();
    sdk.listenForSearchedDevices('A').subscribe(seen);
    await vi.waitFor(() => expect(seen).toHaveBeenCalledWith({ byInitStatus: 3 }), { timeout: 10_000 });
    const permission = 'Alarm,Config,Ptz,Capture,Upgrade,Format,Real,RecordReplay,Talk,DevControl';
    expect(calls).toEqual([
      ['initialize', 'own'],
      ['deviceOnline', 'admin', 'A'],
      ['addDeviceToSubAccount', 'admin', 'open-1', JSON.stringify({ statement: [{ permission, resource: ['dev:A'] }] })],
      ['openDevicePlay', '{"deviceId":"A"}', '0', true, false],
      ['connectPhoneToWifi', 'Home', 'secret'],
      ['listenForSearchedDevices', 'A'],
    ]);
    expect(send).not.toHaveBeenCalled();
  });

  it('fails with the code that it gave, with its text, and when its answer makes no sense', async () => {
    plugin({
      userDeviceBind: { failed: '{"code":"DV1025","msg":"Wrong password"}' },
      restartDevice: { failed: 'No network' },
      wifiAround: { told: 'busy' },
      getDeviceNetInfo: { told: 'null' },
      getAlarmMessage: { told: 'null' },
    });
    const sdk = service();
    await expect(sdk.userDeviceBind('A', 'x')).rejects.toMatchObject({ code: 'DV1025', msg: 'Wrong password' });
    await expect(sdk.restartDevice('A')).rejects.toThrow('No network');
    await expect(sdk.wifiAround('A')).rejects.toThrow();
    expect(await sdk.getDeviceNetInfo('A')).toBeNull(); // nobody sees it: no failure
    expect(await sdk.getAlarmMessage('A', '0', '', '', null, null)).toMatchObject({ alarms: { found: [], failure: undefined } }); // nor is a quiet day
  });

  it('waits for no answer longer than a minute', async () => {
    vi.stubGlobal('DahuaSDK', { restartDevice: vi.fn() });
    const sdk = service();
    vi.useFakeTimers();
    const failed = expect(sdk.restartDevice('A')).rejects.toMatchObject({ status: 0 });
    await vi.advanceTimersByTimeAsync(61_000);
    await failed;
  });
});

describe('in a browser', () => {
  const answer = (result: object) => send.mockResolvedValueOnce({ result });
  const sent = () => send.mock.calls.map(([{ address, body }]) => [address.split('/openapi/')[1], (body as { json: { params: object } }).json.params]);

  it('signs each request as the platform wants it', async () => {
    vi.useFakeTimers({ now: 1_800_000_000_999 });
    answer({ code: '0', msg: 'OK', data: { accessToken: 'new' } });
    const sdk = service();
    sdk.clearToken();
    expect(await sdk.getToken()).toBe('new');
    const [{ address, headers, body }] = send.mock.lastCall!;
    const digest = (text: string) => bytesToHex(md5(utf8ToBytes(text)));
    const nonce = digest('1800000000999');
    const sign = digest(`time:1800000000,nonce:${nonce},appSecret:${cameraAppSecret}`);
    const system = { ver: '1.0', sign, appId: cameraAppId, time: '1800000000', nonce };
    expect([address, headers]).toEqual([`${cameraPlatformUrl}/openapi/accessToken`, { 'Content-Type': 'text/plain' }]);
    expect(JSON.stringify(body)).toBe(JSON.stringify({ json: { system, params: {}, id: nonce } }));
  });

  it('names the arguments, and sends the token that each operation wants', async () => {
    const sdk = service();
    answer({ code: '0', msg: 'OK', data: { onLine: '1' } });
    await sdk.deviceOnline('A');
    answer({ code: '0', msg: 'Woken', data: '' });
    expect(await sdk.wakeUpDevice('A')).toBe('Woken');
    answer({ code: '0', msg: 'OK' });
    await sdk.deleteAlarmMessage('A', '7', '0');
    answer({ code: '0', msg: 'OK', data: {} });
    await sdk.modifyDeviceName('A', null, 'Hall');
    expect(JSON.stringify(sent())).toBe(
      JSON.stringify([
        ['deviceOnline', { token: 'own', deviceId: 'A' }],
        ['wakeUpDevice', { token: 'admin', deviceId: 'A', url: '/device/wakeup' }],
        ['deleteAlarmMessage', { token: 'own', deviceId: 'A', channelId: '0', indexId: '7' }],
        ['modifyDeviceName', { token: 'own', deviceId: 'A', channelId: null, name: 'Hall' }],
      ]),
    );
  });

  it('passes on why the platform refused, and takes no strange answer for a success', async () => {
    const sdk = service();
    answer({ code: 'DV1007', msg: 'The device is offline' });
    await expect(sdk.restartDevice('A')).rejects.toMatchObject({ code: 'DV1007', msg: 'The device is offline' });
    answer({ msg: 'Hello' });
    await expect(sdk.restartDevice('A')).rejects.toThrow();
  });

  it('asks for no token that it holds', async () => {
    const sdk = service();
    expect([await sdk.getToken(), await sdk.getSubAccountToken('open-1')]).toEqual(['admin', 'own']);
    answer({ code: '0', msg: 'OK', data: { accessToken: 'other' } });
    expect([await sdk.getSubAccountToken('open-2'), await sdk.getSubAccountToken('open-1')]).toEqual(['other', 'own']);
  });

  it('knows nothing of what takes a phone, in a release', async () => {
    const phone = { hasPlugin: async () => false, cameras: async () => NO_CAMERAS };
    const sdk = service([{ provide: CameraPhone, useValue: phone }]);
    await sdk.initializeSDK();
    await sdk.startSearchService();
    expect(await sdk.getSnapShot({ deviceId: 'A' }, '0')).toBe('null');
    expect(await sdk.parseQRcode('{SN:1}')).toEqual({ nc: undefined, sc: undefined, sn: undefined, mode: undefined });
    expect(await sdk.getDevicesList('open-1', 1, 10)).toMatchObject({ count: 0, deviceList: { found: [] } });
    await expect(sdk.getDeviceNetInfo('A')).rejects.toThrow();
    await expect(sdk.connectPhoneToWifi('Home', 'secret')).rejects.toThrow();
    await expect(firstValueFrom(sdk.listenForSearchedDevices('A'))).rejects.toThrow();
  });
});
