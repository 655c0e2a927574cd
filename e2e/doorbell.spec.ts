import type { Page } from '@playwright/test';
import { choose, expect, openPage, signIn, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const DOORBELL = '7A0C3BEL0003';
const PHONE = { native: 'android', app: { name: 'Home', packageName: 'com.example.home', versionNumber: '3.0.0', versionCode: '7' } };

const aPhone = (page: Page) => page.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), PHONE);
const call = { mac: HOME, deviceId: DOORBELL, channelId: '0', msgType: 'callBellEvent' };
const ring = (clouds: Clouds) => clouds.push({ panel: HOME, group: 'doorbell_call', info: 'Somebody rings', ...call });
const viewers = async (clouds: Clouds) =>
  Object.values((await clouds.state()).cameras.viewers as Record<string, { deviceId: string }>).map(one => one.deviceId);
const live = (page: Page) => page.getByRole('dialog', { name: 'Front door' });

test('who rings is seen at once: at another panel, and when the app was closed', async ({ page, clouds }) => {
  await aPhone(page);
  await openPage(page, 'Cabin', 'Events');
  await expect.poll(() => ring(clouds)).toEqual({ 'anna@example.com': 1 });
  await expect(live(page)).toContainText('Doorbell call');
  const picture = live(page).getByRole('img', { name: 'Front door' });
  await expect(picture).toBeVisible();
  const before = await picture.screenshot();
  await expect.poll(async () => before.equals(await picture.screenshot())).toBe(false);
  expect(await viewers(clouds)).toEqual([DOORBELL]);

  // It breaks off, and comes back.
  await clouds.fail({ service: 'cameras', drop: true });
  await expect(live(page)).toContainText('The live picture has stopped.');
  await expect(picture).toBeHidden();
  await clouds.recover();
  await live(page).getByRole('button', { name: 'Retry' }).click();
  await expect(picture).toBeVisible();
  await live(page).getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => viewers(clouds)).toEqual([]);
  await expect(page).toHaveURL(/Cabin.*\/events/);

  // The app was closed: a tap on the message opens it.
  await page.goto('about:blank');
  await page.addInitScript(openedBy => {
    if (!sessionStorage['opened']) localStorage['simulated-phone'] = JSON.stringify({ ...JSON.parse(localStorage['simulated-phone']), openedBy });
    sessionStorage['opened'] = 'yes';
  }, call);
  await signIn(page);
  await expect(picture).toBeVisible();
  await expect(page.getByRole('dialog')).toHaveCount(1);
  await live(page).getByRole('button', { name: 'Close' }).click();

  await clouds.change({ cameras: { devices: { [DOORBELL]: null } } });
  await ring(clouds);
  await expect(page.getByRole('alertdialog')).toContainText('Device not available');
  expect(await viewers(clouds)).toEqual([]);
});

test("tokens that ran out are renewed unseen; without the cameras' platform the home is armed as ever", async ({ page, clouds }) => {
  await aPhone(page);
  await openPage(page, 'Home', 'Dahua devices');
  const garden = page.getByRole('heading', { name: 'Garden' });
  await expect(garden).toBeVisible();
  const asked = async () => (await clouds.requests('cameras')).map(({ path }) => path.split('/').at(-1));

  // Who comes back waits for no token.
  await choose(page, 'Control');
  const before = (await asked()).length;
  await choose(page, 'Dahua devices');
  await expect.poll(async () => (await asked()).slice(before)).toContain('subAccountDeviceList');
  expect((await asked()).slice(before).filter(method => /token|account$/i.test(method))).toEqual([]);

  await clouds.change({
    cameras: { tokens: null, devices: Object.fromEntries(Array.from({ length: 22 }, (_, index) => [`CAM${100 + index}`, { accounts: [HOME] }])) },
  });
  await choose(page, 'Control');
  await choose(page, 'Dahua devices');
  await expect(page.getByRole('heading', { name: 'CAM121' })).toBeAttached();
  const { documents, cameras } = await clouds.state();
  const ids = Object.keys(cameras.devices).filter(id => cameras.devices[id].accounts.includes(HOME));
  expect(ids).toHaveLength(25);
  expect(documents['DahuaDevices/home'].devices).toEqual(ids);

  await clouds.change({ cameras: { tokens: null } });
  await ring(clouds);
  await expect(live(page)).toContainText('Doorbell call');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await live(page).getByRole('button', { name: 'Close' }).click();
});
