import { AccountService } from '#core/accounts/account.service';
import { SessionService } from '#core/accounts/session.service';
import { FirebaseService } from '#core/records/firebase.service';
import type { FcmTokenRecord } from '#core/records/records';
import { click, enterPage, told } from '#testing/page';
import { DeviceNotificationComponent } from './device-notification.component.ts';

const setting = (mac: string, deviceId: string, ...groups: string[]) => ({ mac, deviceId, groups });
const record: FcmTokenRecord = {
  id: 'anna',
  email: 'anna@example.com',
  tokens: ['t'],
  dahuaNotifications: [setting('1', 'cam', 'low_battery', 'doorbell_call'), setting('1', 'other'), setting('2', 'cam', 'camera_open')],
};
const firebase = { getFCMtokenByEmail: vi.fn(), saveOrUpdateFCMtoken: vi.fn() };

const open = (): Promise<HTMLElement> =>
  enterPage(DeviceNotificationComponent, {
    inputs: { device: { deviceId: 'cam' } },
    providers: [
      { provide: AccountService, useValue: { current: async () => ({ email: 'anna@example.com' }) } },
      { provide: FirebaseService, useValue: firebase },
      { provide: SessionService, useValue: { openPanel: async () => ({ type: 'tyco', id: '1' }) } },
    ],
  });

function tick(page: HTMLElement, text: string): void {
  const box = [...page.querySelectorAll('ion-checkbox')].find(({ textContent }) => textContent.includes(text))!;
  box.checked = true;
  box.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: true } }));
}

it('keeps what is ticked while the rest is being saved, for the next time', async () => {
  const changed: FcmTokenRecord[] = [];
  firebase.getFCMtokenByEmail.mockResolvedValue([record]);
  const page = await open();
  firebase.saveOrUpdateFCMtoken.mockImplementation(async (_, edit) => {
    changed.push(edit(changed.at(-1) ?? record));
    tick(page, 'Camera open');
  });
  tick(page, 'Human detected');
  for (const groups of [['human_detected', 'doorbell_call', 'low_battery'], ['camera_open']]) {
    await click(page, 'ion-button', 'Save changes');
    expect(changed.at(-1)!.dahuaNotifications!.at(-1)!.groups).toEqual(expect.arrayContaining(groups));
  }
});

it('changes only what was ticked here, on the record as it is by then', async () => {
  const changed: unknown[] = [];
  const now = {
    ...record,
    dahuaNotifications: [setting('1', 'cam', 'camera_open', 'low_battery'), setting('1', 'cam'), ...record.dahuaNotifications!.slice(1)],
  };
  firebase.getFCMtokenByEmail.mockResolvedValue([record]);
  firebase.saveOrUpdateFCMtoken.mockRejectedValueOnce(new Error('offline')).mockImplementation(async (_, edit) => void changed.push(edit(now)));
  const page = await open();
  tick(page, 'Human detected');
  vi.setSystemTime(Date.now() + 3600_000);
  window.dispatchEvent(new Event('online')); // marks what has grown old
  await click(page, 'ion-button', 'Save changes');
  expect(told().toasts).toEqual(['Something went wrong']);
  await click(page, 'ion-button', 'Save changes');
  expect(changed).toEqual([
    { dahuaNotifications: [setting('1', 'other'), setting('2', 'cam', 'camera_open'), setting('1', 'cam', 'human_detected', 'camera_open', 'low_battery')] },
  ]);
  expect(told().toasts[1]).toBe('Notification settings updated!');
});

it('explains why nothing can be chosen where no phone is registered', async () => {
  firebase.getFCMtokenByEmail.mockResolvedValue([]);
  const page = await open();
  expect(page.textContent).toContain('Notification settings only available on mobile devices');
  expect(page.textContent).not.toContain('Save changes');
});
