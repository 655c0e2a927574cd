/*
 * Tests the details of a camera or a channel against a fake SDK and a recorded modal close. They
 * check what is offered for the camera and for one channel, which of them gets renamed, and what
 * becomes of a command that fails. The modal's answer matters in particular, since it tells the
 * list whether to read anew.
 */
import { TestBed } from '@angular/core/testing';
import { IonModalToken } from '@ionic/angular/common';
import { click, enterPage, find, inModal, settle, told } from '#testing/page';
import { DahuaDevice } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { DeviceDetailsComponent } from './device-details.component.ts';

const sdk = { bindDeviceChannelInfo: vi.fn(), modifyDeviceAlarmStatus: vi.fn(), modifyDeviceName: vi.fn(), restartDevice: vi.fn(), unbindDevice: vi.fn() };
const closed = vi.fn();

async function open(channels: number, chosen?: number): Promise<HTMLElement> {
  const camera = DahuaDevice.parse({
    deviceId: 'cam',
    name: 'Garden',
    deviceModel: 'Duo W4',
    channelNum: String(channels),
    channels: ['Terrace', 'Drive'].slice(0, channels).map((channelName, channelId) => ({ channelId, channelName })),
  });
  // All channels have alarms, so a missing entry for them comes from the choice of camera or
  // channel.
  const channelViews = camera.channels.map(channel => ({ channel, picture: null, hasAlarms: true }));
  const view = { id: 'cam', camera, channels: channelViews, batteries: [] };
  return enterPage(DeviceDetailsComponent, {
    inputs: { cameras: { state: () => ({ status: 'loading' }) }, chosen: view, chosenChannel: chosen === undefined ? undefined : channelViews[chosen] },
    providers: [inModal(closed), { provide: DahuaDevicesService, useValue: { ask: async (work: (calls: typeof sdk) => unknown) => work(sdk) } }],
  });
}

beforeEach(() => {
  closed.mockReset();
  // Each command succeeds unless a test says otherwise; the next line replaces the answer for the
  // call that must return a status, here motion detection switched on.
  for (const call of Object.values(sdk)) call.mockReset().mockResolvedValue('ok');
  sdk.bindDeviceChannelInfo.mockResolvedValue({ alarmStatus: 1 });
});

// Per case: the arguments for open(), the heading with the entries expected, and the channel id
// sent when renaming, where null means the camera itself.
it.each<[string, [number, number?], string[], string | null]>([
  ['a camera with one channel', [1], ['Garden', 'Motion detection', 'Device alarms', 'Restart device'], null],
  ['a camera with several', [2], ['Garden', 'Restart device'], null],
  ['one channel of several', [2, 1], ['Drive', 'Motion detection', 'Device alarms'], '1'],
])('offers for %s what concerns it, and renames just that', async (_, chosen, offered, channelId) => {
  const page = await open(...chosen);
  const texts = ['Garden', 'Drive', 'Motion detection', 'Device alarms', 'Restart device'];
  const [heading] = [find(page, 'h1').textContent.trim()];
  expect([heading, ...texts.slice(2).filter(text => page.textContent.includes(text))]).toEqual(offered);
  // Queues the answer to the name dialog; its blanks must be gone in the order below.
  told().typed.push({ name: ' Pond ' });
  await click(page, '[aria-label="Rename device"]');
  expect(sdk.modifyDeviceName.mock.calls).toEqual([['cam', channelId, 'Pond']]);
  expect(closed.mock.calls).toEqual([[{ reload: true }]]);
});

it('puts the motion switch back when the platform refuses, and says why', async () => {
  sdk.modifyDeviceAlarmStatus.mockRejectedValue({ code: 'DV1007', msg: 'The device is offline' });
  const page = await open(1);
  const toggle = find(page, 'ion-toggle') as HTMLIonToggleElement;
  toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: false } }));
  await settle();
  // The switch is on again, the reason was shown as a question to confirm, and no toast claims
  // success.
  expect([toggle.checked, told().questions, told().toasts]).toEqual([true, ['DV1007\nThe device is offline'], []]);
});

it('has the list read again after a failure: what got no answer may have been done', async () => {
  sdk.unbindDevice.mockRejectedValue(new Error('offline'));
  const page = await open(1);
  // Asks the modal's guard directly, as Ionic does before it dismisses a modal.
  const mayClose = () => (TestBed.inject(IonModalToken)!.canDismiss as () => Promise<boolean>)();
  expect(await mayClose()).toBe(true);
  await click(page, 'ion-button', 'Delete');
  expect([told().toasts, closed.mock.calls]).toEqual([['Something went wrong'], []]);
  // The guard refuses the plain dismissal and closes with the reload answer itself, so the failed
  // deletion still has the list read again.
  expect([await mayClose(), closed.mock.calls]).toEqual([false, [[{ reload: true }]]]);
});
