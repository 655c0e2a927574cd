import type { Type } from '@angular/core';
import { click, enterPage, find, settle, told } from '#testing/page';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { DahuaSDKService } from '#panel/dahua/dahua-sdk.service';
import { Http, type HttpRequest } from '#platform/http';
import { DeviceCloudstorageComponent } from './device-cloudstorage.component.ts';
import { DeviceLocalstorageComponent } from './device-localstorage.component.ts';
import { DeviceRecordingComponent } from './device-recording.component.ts';
import { DeviceTimezoneComponent } from './device-timezone.component.ts';
import { DeviceWifiComponent } from './device-wifi.component.ts';

/** Answers of the platform by method. Without one it is content, and says no more. */
let answers: Record<string, object>;
const send = async ({ address }: HttpRequest) => ({ result: { code: '0', msg: 'Operation is successful.', data: answers[address.split('/').at(-1)!] } });

function devices(): Partial<DahuaDevicesService> {
  const sdk = new DahuaSDKService();
  return { ask: work => work(sdk) };
}
const open = (page: Type<object>, inputs: object = {}): Promise<HTMLElement> =>
  enterPage(page, {
    inputs: { device: { deviceId: 'cam' }, ...inputs },
    providers: [
      { provide: Http, useValue: { send } },
      { provide: DahuaDevicesService, useFactory: devices },
    ],
  });

beforeEach(() => (answers = {}));

it.each<[text: string, page: Type<object>, inputs: object]>([
  ['No WiFi', DeviceWifiComponent, {}],
  ['Add rule', DeviceRecordingComponent, { channelId: '0' }],
  ['No cloud storage', DeviceCloudstorageComponent, { channelId: '0' }],
])('takes it for none, not for a failure, when the platform has nothing to tell: "%s"', async (text, page, inputs) => {
  expect((await open(page, inputs)).textContent).toContain(text);
});

it('keeps what was planned, also when the phone was away meanwhile', async () => {
  const page = await open(DeviceRecordingComponent, { channelId: '0' });
  await click(page, 'ion-item', 'Add rule');
  vi.setSystemTime(Date.now() + 3600_000);
  window.dispatchEvent(new Event('online')); // marks what has grown old
  await settle();
  expect(page.textContent).toContain('Not up to date');
  told().answers.push(false);
  await click(page, 'ion-button', 'Retry');
  await click(page, '[aria-label="Remove rule"]');
  expect((find(page, 'ion-footer app-busy-button ion-button') as HTMLIonButtonElement).disabled).toBe(false);
});

it('can format a broken card that doesn’t tell its size', async () => {
  answers['deviceSdcardStatus'] = { status: 'abnormal' };
  const page = await open(DeviceLocalstorageComponent);
  expect(find(page, 'dl').textContent.trim()).toMatch(/^Device storage status\s*Abnormal$/);
  find(page, 'ion-button', 'Format storage');
});

it('shows the summer time that the camera has when it is read anew', async () => {
  answers['timeZoneQueryByDay'] = { areaIndex: 38, timeZone: 1, beginSunTime: '03-28 02:00:00', endSunTime: '10-31 03:00:00' };
  const page = await open(DeviceTimezoneComponent);
  const month = find(page, 'app-month-day ion-select') as HTMLIonSelectElement;
  month.dispatchEvent(new CustomEvent('ionChange', { detail: { value: '05' } }));
  await settle();
  expect(month.value).toBe('05');
  await click(page, '[aria-label="Update"]');
  expect(month.value).toBe('03');
});
