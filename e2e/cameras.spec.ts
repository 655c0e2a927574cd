// The IP cameras of "Home": what people see of them, and what they change. Doorbells have a file of their own.
import type { Page } from '@playwright/test';
import { beAway, choose, expect, openPage, pull, test, toast, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const [LIVING_ROOM, GARDEN, DOORBELL] = ['7A0C1LIV0001', '7A0C2YRD0002', '7A0C3BEL0003'];
const PHONE = { native: 'android', app: { name: 'Home', packageName: 'com.example.home', versionNumber: '3.0.0', versionCode: '7' } };

const card = (page: Page, name: string) => page.locator('app-dahua-devices ion-card', { has: page.getByRole('heading', { name, exact: true }) });
const view = (page: Page, name: string) => page.getByRole('button', { name: `Camera view: ${name}` });
const row = (page: Page, name: string) => page.locator('ion-modal ion-item', { hasText: name });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const close = (page: Page) => page.locator('ion-modal').last().getByRole('button', { name: 'Close' }).click();
/** Time goes on for the page, which has set timers, and for the cameras. */
const pass = async (page: Page, clouds: Clouds, milliseconds: number) => {
  await clouds.forward(milliseconds);
  await page.clock.runFor(milliseconds);
};
const hasPicture = (page: Page, within: string, count: number) =>
  expect
    .poll(() =>
      page.locator(`${within} app-channel-picture img`).evaluateAll(images => images.filter(image => (image as HTMLImageElement).naturalWidth).length),
    )
    .toBe(count);

test('people see their cameras at once, then a picture of each, and what happens there now', async ({ page, clouds }) => {
  await page.clock.install();
  await openPage(page, 'Home', 'Dahua devices');
  await expect(card(page, 'Front door')).toContainText('Sleeping state');
  await expect(card(page, 'Garden')).toContainText('Device offline');
  await expect(card(page, 'Living room').getByLabel('Alarm')).toBeVisible();
  await expect(view(page, 'Living room')).toBeVisible();
  await expect(card(page, 'Living room').locator('img')).toHaveCount(0);
  await expect(view(page, 'Front door')).toHaveCount(0);

  await expect(async () => {
    await pass(page, clouds, 5000);
    await expect(view(page, 'Front door')).toBeVisible({ timeout: 500 });
  }).toPass();
  await expect(card(page, 'Front door')).not.toContainText('Sleeping state');
  await pass(page, clouds, 3000);
  await pass(page, clouds, 6000);
  await hasPicture(page, 'app-dahua-devices', 3);
  await expect(view(page, 'Terrace')).toHaveCount(0);

  const viewers = async () => Object.keys((await clouds.state()).cameras.viewers).length;
  await view(page, 'Driveway').click();
  const live = page.locator('ion-modal').getByRole('img', { name: 'Driveway' });
  await expect(live).toBeVisible();
  const before = await live.screenshot();
  await expect.poll(async () => before.equals(await live.screenshot())).toBe(false);
  expect(await viewers()).toBe(1);
  await close(page);
  await expect.poll(viewers).toBe(0);
});

test('a doorbell is woken each time that people come back, and by nobody in the night', async ({ page, clouds }) => {
  const asked = async (method: string) => (await clouds.requests('cameras')).filter(({ path }) => path.endsWith(method)).length;
  await page.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), PHONE);
  await page.clock.install();
  await openPage(page, 'Home', 'Dahua devices');
  const sign = card(page, 'Living room').getByLabel('Alarm');
  await expect(sign).toBeVisible();
  for (let visits = 1; visits <= 6; visits++) {
    await expect(async () => {
      await pass(page, clouds, 5000);
      await expect(view(page, 'Front door')).toBeVisible({ timeout: 500 });
    }).toPass();
    await clouds.forward(200_000); // it falls asleep
    if (visits < 6) await beAway(page);
  }

  const wakeUps = await asked('wakeUpDevice');
  const nextReading = async () => {
    const before = await asked('subAccountDeviceList');
    await clouds.forward(8 * 3600_000);
    await page.clock.fastForward(8 * 3600_000);
    await page.clock.runFor(6000);
    await expect.poll(() => asked('subAccountDeviceList')).toBeGreaterThan(before);
  };
  for (let readings = 0; readings < 3; readings++) await nextReading();
  await expect(card(page, 'Front door')).toContainText('Sleeping state');
  await expect(sign).toHaveCount(0); // another day
  const pictures = await asked('setDeviceSnap');
  for (let messages = 0; messages < 10; messages++) await clouds.push({ panel: HOME, group: 'alarm', info: 'Sleeping state' });
  await page.clock.runFor(60_000);
  await toast(page, 'Sleeping state');
  expect((await asked('setDeviceSnap')) - pictures).toBeLessThanOrEqual(2); // one of each that is awake
  expect(await asked('wakeUpDevice')).toBe(wakeUps);
});

test('what people change at a camera follows everywhere, and what others change comes with the next pull', async ({ page, clouds }) => {
  await page.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), PHONE);
  await openPage(page, 'Home', 'Dahua devices');
  const record = async () => {
    const { documents } = await clouds.state();
    const path = Object.keys(documents).find(path => path.startsWith('FCM_tokens/') && documents[path].email === 'anna@example.com')!;
    return { path, ...documents[path] };
  };
  const settings = async () =>
    ((await record()).dahuaNotifications ?? []).filter(({ mac }: { mac: string }) => mac === HOME) as { deviceId: string; groups: string[] }[];
  const cameras = async () => (await settings()).map(({ deviceId }) => deviceId);
  await expect.poll(cameras).toEqual([LIVING_ROOM, GARDEN, DOORBELL]);

  await button(page, 'Channel details: Driveway').click();
  await expect(row(page, 'Notifications')).toBeVisible();
  await expect(button(page, 'Delete')).toHaveCount(0); // not for one channel of two
  await button(page, 'Rename device').click();
  await page.getByRole('alertdialog').getByLabel('Name').fill('Gate');
  await button(page, 'Ok').click();
  await expect(view(page, 'Gate')).toBeVisible();
  expect((await clouds.state()).cameras.devices[GARDEN].channels[0].channelName).toBe('Gate');

  await card(page, 'Living room').getByRole('heading').click();
  const motion = page.getByRole('switch', { name: 'Motion detection' });
  await expect(motion).toBeChecked();
  const refusal = { result: { code: 'DV1007', msg: 'The device is offline' } };
  await clouds.fail({ service: 'cameras', match: 'modifyDeviceAlarmStatus', status: 200, body: refusal, times: 1 });
  await motion.click();
  await expect(page.getByRole('alertdialog')).toContainText('The device is offline');
  await button(page, 'Ok').click();
  await expect(motion).toBeChecked();
  await motion.click();
  await toast(page, 'Save success');
  await expect(motion).not.toBeChecked();
  expect((await clouds.state()).cameras.devices[LIVING_ROOM].channels[0].looksForMotion).toBe(false);

  // Another phone of the same person registers meanwhile.
  await row(page, 'Notifications').click();
  await page.getByRole('checkbox', { name: 'Human detected' }).click();
  const { path, tokens } = await record();
  await clouds.change({ documents: { [path]: { tokens: [...tokens, 'another-phone'] } } });
  await button(page, 'Save changes').click();
  await toast(page, 'Notification settings updated!');
  expect((await record()).tokens).toEqual([...tokens, 'another-phone']);
  const groups = (await settings()).find(({ deviceId }) => deviceId === LIVING_ROOM)!.groups;
  expect([groups.length, groups.includes('human_detected')]).toEqual([14, false]);
  await close(page);

  await button(page, 'Restart device').click();
  await button(page, 'Yes').click();
  await expect(card(page, 'Living room')).toContainText('Device offline');
  await clouds.forward(9000);
  await expect(view(page, 'Living room')).toBeVisible({ timeout: 20_000 }); // nobody pulls

  await card(page, 'Living room').getByRole('heading').click();
  await button(page, 'Delete').click();
  await button(page, 'Yes, delete').click();
  await toast(page, 'Delete success');
  await expect(card(page, 'Living room')).toHaveCount(0);
  await expect.poll(cameras).toEqual([GARDEN, DOORBELL]);
  expect((await clouds.state()).documents['DahuaDevices/home'].devices).toEqual([GARDEN, DOORBELL]);

  await clouds.change({ cameras: { devices: { [GARDEN]: { accounts: [] } } } });
  await pull(page, 200);
  await expect(card(page, 'Garden')).toHaveCount(0);
  await expect(card(page, 'Front door')).toBeVisible();
});

test('people see what a camera has noticed, day by day, and the pictures that their automations took', async ({ page, clouds }) => {
  await openPage(page, 'Home', 'Dahua devices');
  await card(page, 'Living room').getByRole('heading').click();
  await row(page, 'Device alarms').click();
  const alarms = page.locator('app-day-alarms ion-item');
  await expect(alarms.filter({ hasText: 'Human detected' })).toHaveCount(1); // told by the platform and by the backend
  await expect(button(page, '+1 Day')).toBeDisabled();
  await button(page, '-1 Day').click();
  await expect(alarms.filter({ hasText: 'Motion detected' })).toHaveCount(1);
  await expect(alarms.filter({ hasText: 'Human detected' })).toHaveCount(0);
  const noon = await page.evaluate(() => new Date(new Date().setHours(12 - 48, 0, 0, 0)).getTime() / 1000);
  const busy = Array.from({ length: 75 }, (_, index) => ({ deviceId: LIVING_ROOM, channelId: '0', time: noon - index, type: 1 }));
  await clouds.change({ cameras: { alarms: busy } });
  await button(page, '-1 Day').click();
  await expect(alarms).toHaveCount(30);
  await expect(async () => {
    await alarms.last().scrollIntoViewIfNeeded();
    await expect(alarms).toHaveCount(75, { timeout: 300 });
  }).toPass();
  await button(page, '+1 Day').click();
  await clouds.fail({ service: 'cameras', match: 'getAlarmMessage', status: 503 });
  await button(page, '+1 Day').click();
  await expect(page.getByRole('status')).toContainText('Some alarms are missing');
  await clouds.recover();
  await close(page);
  await close(page);

  await page.locator('ion-segment-button', { hasText: 'Snapshots' }).click();
  const snapshots = page.locator('app-dahua-devices .tile');
  await expect(snapshots).toHaveCount(4);
  const address = (await snapshots.first().locator('img').getAttribute('src'))!;
  expect((await page.request.get(address)).ok()).toBe(true);
  await snapshots.first().click();
  await page.locator('ion-modal').getByRole('button', { name: 'Delete' }).click();
  await button(page, 'Yes, delete').click();
  await expect(snapshots).toHaveCount(3);
  expect((await page.request.get(address)).ok()).toBe(false);
});

test('the control page shows the chosen cameras, and asks for none when none is chosen', async ({ page, clouds }) => {
  await page.clock.install();
  const asked = async () => (await clouds.requests('cameras')).length;
  await openPage(page, 'Home', 'Dahua devices');
  await expect(card(page, 'Front door')).toBeVisible();
  const choice = () =>
    page.evaluate(() => JSON.parse(localStorage['app.controlPageDahuaDevices-001D94061A01']).map(({ deviceId }: { deviceId: string }) => deviceId));
  const tick = async (...names: string[]) => {
    await button(page, 'Dahua settings').click();
    for (const name of names) await page.locator('ion-modal').getByRole('checkbox', { name }).click();
    await button(page, 'Ok').click();
    await expect(page.locator('ion-modal')).toHaveCount(0);
  };
  await tick('Living room', 'Front door');
  await choose(page, 'Control');
  const shown = page.locator('app-cameras-card app-channel-picture');
  await expect(shown).toHaveCount(2);
  await expect(shown.last().getByLabel('Battery: 64 %')).toBeVisible();
  await pass(page, clouds, 6000);
  await hasPicture(page, 'app-cameras-card', 2);

  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { name: 'Lounge' } } } });
  await pull(page, 200);
  await expect(shown.first()).toContainText('Lounge');
  await clouds.fail({ service: 'cameras', status: 503 });
  await pull(page, 200);
  await expect(page.locator('app-cameras-card').getByRole('button', { name: 'Retry' })).toBeVisible();
  expect(await choice()).toContain(LIVING_ROOM);
  await clouds.recover();
  await clouds.change({ cameras: { devices: { [LIVING_ROOM]: { accounts: [] } } } });
  await page.locator('app-cameras-card').getByRole('button', { name: 'Retry' }).click();
  await expect(shown).toHaveCount(1);
  expect(await choice()).not.toContain(LIVING_ROOM);

  await choose(page, 'Dahua devices');
  await expect(card(page, 'Front door')).toBeVisible();
  await tick('Front door');
  await choose(page, 'Control');
  await expect(page.locator('app-events-card')).toBeVisible();
  await page.clock.runFor(60_000);
  const before = await asked();
  await pull(page, 200);
  await page.clock.runFor(60_000);
  await expect(page.locator('app-cameras-card ion-card')).toHaveCount(0);
  expect(await asked()).toBe(before);
});

test('who opens or pulls the list reads why the platform refuses it; what the page reads by itself is silent', async ({ page, clouds }) => {
  await clouds.fail({ service: 'cameras', match: 'subAccountDeviceList', status: 200, body: { result: { code: 'OP1009', msg: 'No permission' } } });
  await openPage(page, 'Home', 'Dahua devices');
  const reason = page.getByRole('alertdialog').filter({ hasText: 'No permission' });
  const accept = () => reason.getByRole('button', { name: 'Ok' }).click();
  await accept();
  await button(page, 'Retry').click();
  await accept();
  await expect(reason).toHaveCount(0);
  const asked = async () => (await clouds.requests('cameras')).filter(({ path }) => path.includes('subAccountDeviceList')).length;
  const before = await asked();
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(asked).toBeGreaterThan(before);
  await expect(button(page, 'Retry')).toBeVisible();
  await expect(reason).toHaveCount(0);
});
