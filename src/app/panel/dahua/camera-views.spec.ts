import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { Gathered, valueOf } from '#core/reading/load';
import { frame } from '#testing/page';
import { batteriesOf, batteryLook } from './camera-battery.component.ts';
import { DahuaDevice } from './camera-records.ts';
import { CameraViews } from './camera-views.ts';
import { DahuaDevicesService } from './dahua-devices.service.ts';

const sdk = {
  initializeSDK: vi.fn(),
  setDeviceSnap: vi.fn(),
  getSnapShot: vi.fn(),
  wakeUpDevice: vi.fn(),
  deviceOnline: vi.fn(),
  getDevicePowerInfo: vi.fn(),
  getAlarmMessage: vi.fn(),
};
const cameraOf = (status: string, channelStatus = 'online') =>
  DahuaDevice.parse({
    deviceId: 'bell',
    name: 'Front door',
    status,
    ability: 'Electric',
    channelNum: '1',
    channels: [{ channelId: 0, status: channelStatus }],
  });
let listed: DahuaDevice[];
const restarts = new Subject<string>();

function open(): CameraViews {
  const devices = { canPlay: signal(true), restarts, ask: async (work: (calls: typeof sdk) => unknown) => work(sdk) };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: DahuaDevicesService, useValue: devices }] });
  const read = async () => new Gathered(listed);
  return TestBed.runInInjectionContext(() => new CameraViews(read, { wakesAfter: 0, retriesAfter: 3000, day: () => ['begin', 'end'] }, fail));
}
const fail = (error: unknown) => {
  throw error;
};
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const view = (views: CameraViews) => valueOf(views.list)![0]!;
const pictureOf = (views: CameraViews) => view(views).channels[0]!.picture;

beforeEach(() => {
  vi.useFakeTimers();
  for (const call of Object.values(sdk)) call.mockReset().mockResolvedValue({});
  sdk.setDeviceSnap.mockResolvedValue({ url: 'https://p/1.jpg' });
  sdk.getSnapShot.mockResolvedValue('null');
  sdk.getAlarmMessage.mockResolvedValue({ count: 2, alarms: new Gathered([]) });
  listed = [cameraOf('online')];
});

it('shows the cameras at once, and each picture when the platform has stored it', async () => {
  sdk.getDevicePowerInfo.mockResolvedValue({ electricitys: [{ type: 'battery', alkElec: '', litElec: 64 }] });
  const views = open();
  await views.reload();
  expect([view(views).camera.name, pictureOf(views)]).toEqual(['Front door', undefined]);
  await pass(4900);
  expect([pictureOf(views), view(views).channels[0]!.hasAlarms, view(views).batteries]).toEqual([undefined, true, [{ type: 'battery', percent: 64 }]]);
  await pass(200);
  expect(pictureOf(views)).toBe('https://p/1.jpg');
  sdk.setDeviceSnap.mockResolvedValue({ url: 'https://p/2.jpg' });
  await views.reload();
  expect(pictureOf(views)).toBe('https://p/1.jpg'); // until the new one is there
  await pass(5100);
  expect(pictureOf(views)).toBe('https://p/2.jpg');
});

it('asks for the picture and the alarms of a channel together, and then for the next ones', async () => {
  listed = ['a', 'b'].map(deviceId => ({ ...cameraOf('online'), deviceId }));
  let answer!: (alarms: object) => void;
  sdk.getAlarmMessage.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  const views = open();
  await views.reload();
  await pass(1000);
  expect([sdk.setDeviceSnap, sdk.getAlarmMessage].map(({ mock }) => mock.calls.map(([deviceId]) => deviceId))).toEqual([['a'], ['a']]);
  answer({ alarms: new Gathered([]) });
  await pass(0);
  expect([sdk.setDeviceSnap, sdk.getAlarmMessage].map(({ mock }) => mock.calls.map(([deviceId]) => deviceId))).toEqual([
    ['a', 'b'],
    ['a', 'b'],
  ]);
});

it('wakes a sleeping camera when people come, but not each time that the list renews itself', async () => {
  listed = [cameraOf('sleep')];
  sdk.deviceOnline.mockResolvedValueOnce({ onLine: '0' }).mockResolvedValue({ onLine: '1' });
  const views = open();
  await views.reload();
  await pass(100);
  expect([view(views).camera.status, pictureOf(views)]).toEqual(['sleep', null]);
  await pass(5000);
  expect(view(views).camera.status).toBe('online');
  await pass(6900);
  expect(pictureOf(views)).toBeUndefined();
  await pass(200);
  expect(pictureOf(views)).toBe('https://p/1.jpg');
  await views.list.run();
  await pass(20_000);
  expect([view(views).camera.status, pictureOf(views), sdk.wakeUpDevice.mock.calls.length]).toEqual(['sleep', 'https://p/1.jpg', 2]);
});

it('gives up a camera that doesn’t wake up, and tries once more each time that people ask; it may take its time', async () => {
  listed = [cameraOf('sleep')];
  const views = open();
  await views.reload();
  await pass(60_000);
  expect([sdk.wakeUpDevice.mock.calls.length, sdk.deviceOnline.mock.calls.length]).toEqual([5, 11]);
  await views.reload();
  await pass(20_000);
  sdk.deviceOnline.mockResolvedValue({ onLine: '1' });
  await pass(5000);
  expect([sdk.wakeUpDevice.mock.calls.length, view(views).camera.status]).toEqual([6, 'online']);
});

it('wakes it at each visit, however often people come, and never in the night', async () => {
  const views = open();
  for (let visits = 1; visits <= 6; visits++) {
    listed = [cameraOf('sleep', 'sleep')];
    sdk.deviceOnline.mockResolvedValueOnce({ onLine: '4' }).mockResolvedValueOnce({ onLine: '1' });
    await views.reload();
    listed = [cameraOf('sleep')]; // the list learns of its channels first
    await pass(60_000);
    expect([view(views).camera.status, view(views).channels[0]!.channel.status]).toEqual(['online', 'online']);
  }
  listed = [cameraOf('sleep', 'sleep')];
  for (const call of Object.values(sdk)) call.mockClear();
  for (let hours = 0; hours < 8; hours++) {
    await pass(3600_000);
    await views.list.run();
  }
  expect([sdk.wakeUpDevice, sdk.setDeviceSnap, sdk.getSnapShot].map(({ mock }) => mock.calls.length)).toEqual([0, 0, 0]);
});

it('follows a camera that starts anew until it is there again', async () => {
  const views = open();
  await views.reload();
  await pass(10_000);
  listed = [cameraOf('offline')];
  restarts.next('bell');
  await pass(25_000);
  expect(view(views).camera.status).toBe('offline');
  listed = [cameraOf('online')];
  sdk.setDeviceSnap.mockResolvedValue({ url: 'https://p/2.jpg' });
  await pass(20_000);
  expect([view(views).camera.status, pictureOf(views)]).toEqual(['online', 'https://p/2.jpg']);
});

it('loads a missing picture again, and in the end asks the camera itself', async () => {
  const views = open();
  await views.reload();
  await pass(5100);
  sdk.getSnapShot.mockResolvedValue('JPEG');
  for (let failures = 1; failures < 5; failures++) {
    void views.snapError(view(views), view(views).channels[0]!);
    expect(pictureOf(views)).toBeUndefined();
    await pass(3100);
    expect(pictureOf(views)).toBe('https://p/1.jpg');
  }
  expect(sdk.getSnapShot).not.toHaveBeenCalled();
  void views.snapError(view(views), view(views).channels[0]!);
  await pass(0);
  expect(pictureOf(views)).toBe('data:image/jpeg;base64,JPEG');
  void views.snapError(view(views), view(views).channels[0]!);
  await pass(10_000);
  expect([pictureOf(views), sdk.getSnapShot.mock.calls.length]).toEqual([null, 1]);
});

it.each([
  ['batteryAdapter', '3', 'battery-charging'],
  ['battery', '20', 'battery-dead'],
  ['battery', '21', 'battery-half'],
  ['battery', 70, 'battery-half'],
  ['battery', '71', 'battery-full'],
  ['battery', '-5', 'battery-full'],
  ['battery', 0, 'battery-dead'],
])('shows a power source "%s" with %s percent as %s', (type, litElec, icon) => {
  expect(batteriesOf({ electricitys: [{ type, alkElec: 0, litElec }] })!.map(entry => batteryLook(entry).icon)).toEqual([icon]);
});

it('does not call a battery full whose level nobody tells', () => {
  expect(batteriesOf({ electricitys: [{ type: 'battery' }] })!.map(entry => batteryLook(entry).icon)).toEqual(['battery-dead-outline']);
});
