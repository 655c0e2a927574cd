import type { Locator, Page } from '@playwright/test';
import { expect, openPage, test, toast, type Clouds } from './journey.ts';

const cameraOf = async (clouds: Clouds, name: string) => {
  const { devices } = (await clouds.state()).cameras;
  return Object.values(devices as Record<string, Record<string, unknown>>).find(camera => camera['name'] === name)!;
};

async function openCamera(page: Page, name: string): Promise<Locator> {
  await page.locator('app-dahua-devices ion-item', { hasText: name }).first().click();
  return page.locator('app-device-details');
}

const LIVING_ROOM = '7A0C1LIV0001';
const openSetting = async (details: Locator, name: string) => details.getByRole('button', { name }).click();
const close = (screen: Locator) => screen.getByRole('button', { name: 'Close' }).first().click();
const save = (screen: Locator) => screen.getByRole('button', { name: 'Save', exact: true }).click();

/** These stories are long. */
test.slow();

test('people set up a camera, and find their settings again', async ({ page, clouds }) => {
  await openPage(page, 'Home', 'Dahua devices');
  const details = await openCamera(page, 'Living room');
  const before = await cameraOf(clouds, 'Living room');

  await openSetting(details, 'Timezone settings');
  const zone = page.locator('app-device-timezone');
  await expect(zone.getByText('Amsterdam').last()).toBeVisible();
  await save(zone);
  await expect(page.getByText('Save success')).toBeVisible();
  expect((await cameraOf(clouds, 'Living room'))['zone']).toEqual(before['zone']); // an hour that Oslo skips
  await close(zone);

  await openSetting(details, 'Wi-Fi settings');
  const wifi = page.locator('app-device-wifi');
  await wifi.getByRole('button', { name: 'Berg guests' }).click();
  await wifi.getByRole('button', { name: 'Next' }).click();
  await expect(wifi.getByText('Current WiFi')).toBeVisible();
  expect((await cameraOf(clouds, 'Living room'))['wifi']).toBe('Berg guests');
  await close(wifi);

  await openSetting(details, 'Recording settings');
  const plan = page.locator('app-device-recording');
  await plan.getByRole('button', { name: 'Add rule' }).click();
  await expect(plan.getByRole('button', { name: 'Save', exact: true })).toBeDisabled();
  for (const name of ['Recording start', 'Recording end']) {
    await plan.getByRole('button', { name }).click();
    await page.locator('app-time-picker').getByRole('button', { name: 'Ok' }).click();
    await expect(page.locator('app-time-picker')).toHaveCount(0);
  }
  for (const day of ['Fri', 'Mon']) await plan.getByRole('button', { name: day }).click();
  // Another phone adds one meanwhile.
  const theirs = { beginTime: '22:00:00', endTime: '23:00:00', period: 'Sunday' };
  const [channel] = Object.values(before['channels'] as object[]);
  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { channels: [{ ...channel, plan: [theirs] }] } } } });
  await save(plan);
  await expect(plan.getByRole('button', { name: 'Mon' }).last()).toHaveAttribute('aria-pressed', 'true');
  const plans = async () => Object.values((await cameraOf(clouds, 'Living room'))['channels'] as { plan?: object[] }[]).map(({ plan }) => plan);
  await expect.poll(plans).toEqual([[theirs, expect.objectContaining({ beginTime: expect.stringMatching(/^\d\d:\d\d:00$/), period: 'Monday,Friday' })]]);
  await close(plan);

  await openSetting(details, 'Password settings');
  const password = page.locator('app-device-password');
  await password.getByLabel('Old password').fill(String(before['password']));
  await password.getByLabel('New password').fill('New1234!');
  await save(password);
  await expect(password.getByLabel('New password')).toHaveValue('');
  expect((await cameraOf(clouds, 'Living room'))['password']).toBe('New1234!');
  await close(password);

  await openSetting(details, 'Local storage settings');
  const card = page.locator('app-device-localstorage');
  await card.getByRole('button', { name: 'Format storage' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Yes' }).click();
  await expect(card.getByText('Formatting')).toBeVisible();
  await clouds.forward(10_000);
  await card.getByRole('button', { name: 'Reload' }).click();
  await expect(card.getByText('0 B (0.0%)')).toBeVisible();
});

test('a camera that has fallen asleep is woken for its settings', async ({ page, clouds }) => {
  await openPage(page, 'Home', 'Dahua devices');
  const details = await openCamera(page, 'Living room');
  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { status: 'sleep' } } } });
  await openSetting(details, 'Timezone settings');
  const zone = page.locator('app-device-timezone');
  await expect(zone.getByText('Sleeping state')).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(zone.getByText('Amsterdam').last()).toBeVisible({ timeout: 20_000 });
  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { status: 'sleep' } } } });
  await save(zone);
  await toast(page, 'Save success');
  await close(zone);

  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { status: 'sleep' } } } });
  const motion = details.getByRole('switch', { name: 'Motion detection' });
  await expect(motion).toBeChecked();
  await motion.click();
  await toast(page, 'Trying to wake up the device');
  await toast(page, 'Save success');
  await expect(motion).not.toBeChecked();
  expect(Object.values((await cameraOf(clouds, 'Living room'))['channels'] as object)).toMatchObject([{ looksForMotion: false }]);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

/** What the platform tells oddly, and what people read then. */
const ODD: [entry: string, screen: string, method: string, data: object, shown: string | RegExp][] = [
  ['Device alarms', 'alarms', 'getAlarmMessage', { alarms: [null, {}] }, /Some entries can't be shown.*Unknown/],
  ['Recording settings', 'recording', 'queryLocalRecordPlan', { rules: [null] }, 'Something went wrong'],
  ['Cloud storage settings', 'cloudstorage', 'getDeviceCloud', { strategyStatus: 'odd', name: {} }, /Status\s*Unknown/],
  ['Cloud storage settings', 'cloudstorage', 'queryCloudRecordCallNum', [null], 'Something went wrong'],
  ['Local storage settings', 'localstorage', 'deviceSdcardStatus', {}, 'Unknown'],
  ['Wi-Fi settings', 'wifi', 'wifiAround', { wLan: [null, { ssid: '', bssid: '9C:1E', intensity: 'odd' }] }, /Some entries can't be shown.*9C:1E/],
  ['Timezone settings', 'timezone', 'timeZoneQueryByDay', { beginSunTime: 'odd', endSunTime: 'odd' }, 'DST start'],
  ['Check version update', 'update', 'upgradeProcessDevice', { status: 'odd' }, /New version\s*Unknown/],
  ['Check version update', 'update', 'deviceVersionList', { deviceVersionList: [{}] }, /New version\s*Unknown/],
];

test('what the platform tells oddly is said to be unknown, and no screen stays empty', async ({ page, clouds }) => {
  const odd = (method: string, data: unknown) => clouds.fail({ match: `openapi/${method}`, status: 200, body: { result: { code: '0', data } } });
  await odd('subAccountDeviceList', { count: 1, deviceList: [{ deviceId: LIVING_ROOM, channels: [{ channelId: 0 }] }] });
  await odd('getDevicePowerInfo', { electricitys: [{ type: {}, electric: 'odd' }] });
  await openPage(page, 'Home', 'Dahua devices');
  const details = await openCamera(page, LIVING_ROOM);
  for (const [entry, name, method, data, shown] of ODD) {
    await odd(method, data);
    await openSetting(details, entry);
    const screen = page.locator(`app-device-${name}`);
    await expect(screen, entry).toContainText(shown);
    await clouds.recover();
    await close(screen);
  }
});

test('a plan that cannot be read cannot be emptied, and an update is followed to its end', async ({ page, clouds }) => {
  await page.clock.install();
  await openPage(page, 'Home', 'Dahua devices');
  const details = await openCamera(page, 'Living room');
  await clouds.fail({ match: 'queryLocalRecordPlan', status: 503 });
  await openSetting(details, 'Recording settings');
  const plan = page.locator('app-device-recording');
  await expect(plan.getByRole('button', { name: 'Retry' })).toBeVisible();
  await expect(plan.getByRole('button', { name: 'Save', exact: true })).toBeDisabled();
  await expect(plan.getByRole('button', { name: 'Add rule' })).toHaveCount(0);
  await clouds.recover();
  await close(plan);

  await openSetting(details, 'Check version update');
  const firmware = page.locator('app-device-update');
  await firmware.getByText('Update', { exact: true }).click();
  /** The screen asks every five seconds. */
  const follow = (text: string) =>
    expect(async () => {
      await page.clock.runFor(5000);
      await expect(firmware.getByText(text)).toBeVisible({ timeout: 1000 });
    }).toPass({ timeout: 15_000 });
  await follow('Downloading update...');
  await clouds.forward(12_000);
  await follow('Upgrading device...');
  await clouds.forward(12_000);
  await follow('Current version is the latest');
  await expect(firmware.getByText('2.820.0000000.3.R')).toBeVisible();
  await close(firmware);
  await expect(details.getByText('2.820.0000000.3.R')).toBeVisible();

  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { status: 'offline' } } } });
  await openSetting(details, 'Wi-Fi settings');
  await page.getByRole('alertdialog', { name: 'DV1007' }).getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('app-device-wifi').getByText('Device offline')).toBeVisible();
});
