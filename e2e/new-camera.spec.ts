import type { Locator, Page } from '@playwright/test';
import { expect, openPage, test, type Clouds } from './journey.ts';

const LABELS = {
  cable: { sn: '8N0A1CBL0001', mode: 'IPC-C22', sc: 'CBL1A2B3' },
  password: { sn: '8N0A2PWD0002', mode: 'IPC-C22' },
  sound: { sn: '8N0A3SND0003', mode: 'IPC-C22' },
  hotspot: { sn: '8N0A4HOT0004', mode: 'IPC-H12', sc: 'HOT4C5D6' },
  others: { sn: '8N0A5OTH0005' },
  studio: { sn: '8N0A6STU0006', sc: 'STU6E7F8' },
} as const;

const wizard = (page: Page) => page.locator('app-device-add');
const next = (page: Page, name = 'Next') => wizard(page).getByRole('button', { name, exact: true }).click();

/** Time passes on the phone and in the clouds, until something shows. */
const until = (page: Page, clouds: Clouds, what: Locator, step = 5000) =>
  expect(async () => {
    await clouds.forward(step);
    await page.clock.runFor(step);
    await expect(what).toBeVisible({ timeout: 500 });
  }).toPass({ timeout: 40_000 });

async function scan(page: Page, label: object | string): Promise<void> {
  await page.getByRole('button', { name: 'Add Dahua device' }).click();
  await rescan(page, label);
}

async function rescan(page: Page, label: object | string): Promise<void> {
  const scans = [typeof label === 'string' ? label : JSON.stringify(label)];
  await page.evaluate(scans => localStorage.setItem('simulated-phone', JSON.stringify({ scans })), scans);
  await next(page, 'Open QR code reader');
}

const listed = async (clouds: Clouds) => {
  const { documents } = await clouds.state();
  return (documents['DahuaDevices/home'] as { devices: string[] }).devices;
};
const camera = (page: Page, name: string) => page.locator('app-dahua-devices ion-item', { hasText: name }).first();

/** These stories are long. */
test.slow();

test.beforeEach(async ({ page }) => {
  await page.clock.install();
  await openPage(page, 'Home', 'Dahua devices');
});

test('a camera on cable is scanned and added, also when an answer is lost; one with a password asks for it', async ({ page, clouds }) => {
  await scan(page, 'https://example.com');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Ok' }).click();
  await rescan(page, LABELS.cable);
  const picture = wizard(page).locator('.spotlight > svg > use');
  await expect.poll(() => picture.evaluate((use: SVGUseElement) => use.getBBox().width)).toBeGreaterThan(100);
  await next(page);
  await expect(wizard(page).getByText('Connect to cloud', { exact: true })).toBeVisible();
  // The platform does it, but the phone doesn't hear of it.
  let lost = 0;
  await page.route(/openapi\/bindDevice/, async route => {
    if (lost++) return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await until(page, clouds, wizard(page).getByText('Device add failed.'), 10_000);
  await next(page, 'Retry');
  await next(page);
  await expect(wizard(page)).toHaveCount(0);
  await expect(camera(page, 'Garage')).toBeVisible();
  await expect.poll(() => listed(clouds)).toContain(LABELS.cable.sn);

  await scan(page, LABELS.password);
  await next(page);
  const password = wizard(page).getByLabel('Device password', { exact: true });
  await password.fill('Camera1');
  await expect(wizard(page).getByRole('button', { name: 'Next' })).toBeDisabled();
  await password.fill('Camera99');
  await next(page);
  await expect(page.getByText('Wrong device password')).toBeVisible();
  await expect(password).toHaveValue('Camera99');
  await password.fill('Camera1234');
  await next(page);
  await expect(camera(page, 'Cellar')).toBeVisible();
});

test('a camera hears the Wi-Fi from the phone, and gets its first password', async ({ page, clouds }) => {
  await scan(page, LABELS.sound);
  await next(page);
  await wizard(page).getByLabel('WiFi password').fill('Wifi1234');
  await next(page);
  await expect(wizard(page).getByText(/60\s*s left/)).toBeVisible();
  await until(page, clouds, wizard(page).getByText('Create device password').first());
  await wizard(page).getByLabel('Create device password').fill('Attic1234');
  await next(page);
  await until(page, clouds, camera(page, 'Attic'));
});

test('a camera with a Wi-Fi of its own is told which one to join', async ({ page, clouds }) => {
  await clouds.change({ cameras: { phone: { joinsHotspots: false } } });
  await scan(page, LABELS.hotspot);
  await expect(wizard(page).getByText('Hold the button of the camera for 5 seconds')).toBeVisible();
  await next(page);
  await until(page, clouds, wizard(page).getByText('Please open the settings on your phone'));
  await expect(wizard(page).getByLabel('WiFi password')).toHaveValue(LABELS.hotspot.sc);
  await clouds.change({ cameras: { phone: { wifi: `DAP-${LABELS.hotspot.sn}` } } });
  await until(page, clouds, wizard(page).getByRole('button', { name: 'Berg home' }), 1000);
  await next(page, 'Berg home');
  await wizard(page).getByLabel('WiFi password').fill('Wifi1234');
  await next(page);
  await until(page, clouds, camera(page, 'Balcony'));
});

test('a camera that needs minutes to get into the Wi-Fi is added all the same', async ({ page, clouds }) => {
  const { sn } = LABELS.hotspot;
  const set = (status: string, isInNetwork: boolean) => clouds.change({ cameras: { devices: { [sn]: { status, joins: { isInNetwork } } } } });
  await scan(page, LABELS.hotspot);
  await next(page);
  await until(page, clouds, wizard(page).getByRole('button', { name: 'Berg home' }), 1000);
  await next(page, 'Berg home');
  await wizard(page).getByLabel('WiFi password').fill('Wifi1234');
  await next(page);
  const cloud = wizard(page).getByText('Connect to cloud', { exact: true });
  await expect(cloud).toBeVisible();
  await clouds.forward(5000);
  await set('offline', false);
  await clouds.change({ cameras: { phone: { joinsHotspots: false } } });
  await until(page, clouds, wizard(page).getByText('Please open the settings on your phone'), 10_000);
  await set('offline', true);
  await until(page, clouds, cloud, 2000);
  await set('online', true);
  await until(page, clouds, camera(page, 'Balcony'));
});

test('whoever mistypes the Wi-Fi comes back to it, and types a code that the label lacks once, if it is right', async ({ page, clouds }) => {
  const { sn, mode, sc } = LABELS.hotspot;
  await scan(page, { sn, mode });
  await next(page);
  const code = wizard(page).getByLabel('Device password', { exact: true });
  await code.fill('HOT4C5D7');
  await next(page);
  await until(page, clouds, wizard(page).getByText('Device add failed.'), 15_000);
  await next(page, 'Retry');
  await next(page);
  await code.fill(sc);
  await clouds.fail({ service: 'cameras', match: 'getWifiListSoftAp', status: 500, times: 1 });
  await next(page);
  await until(page, clouds, wizard(page).getByRole('button', { name: 'Retry' }), 10_000);
  await next(page, 'Retry');
  await next(page, 'Berg home');
  await wizard(page).getByLabel('WiFi password').fill('wifi1234');
  await next(page);
  await until(page, clouds, wizard(page).getByRole('button', { name: 'Berg home' }), 10_000);
  await next(page, 'Berg home');
  await expect(wizard(page).getByRole('status')).toContainText('The password may have been wrong');
  await wizard(page).getByLabel('WiFi password').fill('Wifi1234');
  await next(page);
  await until(page, clouds, camera(page, 'Balcony'));
});

test("whoever begins anew in the camera's own Wi-Fi is led on, with and without internet there", async ({ page, clouds }) => {
  await clouds.change({ cameras: { phone: { wifi: `DAP-${LABELS.hotspot.sn}` } } });
  await clouds.fail({ service: 'cameras', match: 'openapi', drop: true });
  await scan(page, LABELS.hotspot);
  await expect(wizard(page).getByRole('heading', { name: "Go back to your home's Wi-Fi" })).toBeVisible();
  await clouds.recover();
  await next(page, 'Retry');
  await next(page);
  await next(page, 'Berg home');
  await wizard(page).getByLabel('WiFi password').fill('Wifi1234');
  await next(page);
  await until(page, clouds, camera(page, 'Balcony'));
});

test('nobody takes a camera that belongs to others, and a closed wizard leaves nothing behind', async ({ page, clouds }) => {
  for (const label of [LABELS.others, LABELS.studio]) {
    await scan(page, label);
    const steps = page.locator('app-device-unbind');
    await expect(steps).toContainText(label === LABELS.studio ? 'This camera belongs to somebody else.' : 'The device is bound to another account');
    await steps.getByRole('button', { name: 'Reset device' }).click();
    await steps.getByRole('button', { name: 'Done', exact: true }).click();
    await expect(steps.getByRole('button', { name: 'Reset device' })).toBeVisible(); // still theirs
    await steps.getByRole('button', { name: 'Close' }).click();
    await expect(wizard(page)).toHaveCount(0);
  }
  expect((await clouds.state()).cameras.devices[LABELS.studio.sn].accounts).toHaveLength(1);

  await scan(page, LABELS.sound);
  await next(page);
  await wizard(page).getByLabel('WiFi password').fill('wrong');
  await next(page);
  await expect(wizard(page).getByText('Connecting to WiFi')).toBeVisible();
  await wizard(page).getByRole('button', { name: 'Close' }).click();
  await expect(wizard(page)).toHaveCount(0);
  await expect.poll(async () => (await clouds.state()).cameras.phone).toMatchObject({ isSearching: false, isSending: false });
  await page.clock.runFor(100_000);
  await expect(page.locator('ion-modal, ion-alert, ion-loading')).toHaveCount(0);
});

test('a camera that was deleted is added again', async ({ page, clouds }) => {
  const [sn, sc] = ['7A0C1LIV0001', '1LIV0001'];
  await camera(page, 'Living room').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await expect(camera(page, 'Living room')).toHaveCount(0);
  await scan(page, { sn, mode: 'IPC-C22', sc });
  await next(page);
  await until(page, clouds, camera(page, 'Living room'));
  await expect(wizard(page)).toHaveCount(0);
});
