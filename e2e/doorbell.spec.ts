/*
 * These tests play a doorbell call and the cameras behind it on a simulated phone: a ring reaches
 * the app by push, opens a live picture and lets go of the stream on closing. Init scripts fill
 * `localStorage` before the app starts, giving it a phone, a last panel or a chosen camera. After
 * that, the tests ring, drop the camera service or void its tokens through `clouds`, and compare
 * the screen with the viewers, requests and documents recorded there.
 */
import type { Page } from '@playwright/test';
import { choose, expect, openPage, signIn, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const [GARDEN, DOORBELL] = ['7A0C2YRD0002', '7A0C3BEL0003'];
const PHONE = { native: 'android', app: { name: 'Home', packageName: 'com.example.home', versionNumber: '3.0.0', versionCode: '7' } };

/**
 * The script runs at every page load, before the app's own code. With `??=` it writes only when
 * the key is absent, so a reload keeps what has been stored since. Keys in `more` are added to
 * those of `PHONE` or replace them whole.
 */
const aPhone = (page: Page, more: object = {}) =>
  page.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), { ...PHONE, ...more });
const call = { mac: HOME, deviceId: DOORBELL, channelId: '0', msgType: 'callBellEvent' };
/**
 * Each call sends a new push and returns how many were delivered per recipient. Polling it
 * therefore rings again and again until the phone is reached.
 */
const ring = (clouds: Clouds) => clouds.push({ panel: HOME, group: 'doorbell_call', info: 'Somebody rings', ...call });
/**
 * Gives one device ID per open stream, so a door watched twice would be listed twice, and an empty
 * list means that every stream was released.
 */
const viewers = async (clouds: Clouds) =>
  Object.values((await clouds.state()).cameras.viewers as Record<string, { deviceId: string }>).map(one => one.deviceId);
const live = (page: Page) => page.locator('app-live-view', { hasText: 'Front door' });

test('who rings is seen at once, also at another panel', async ({ page, clouds }) => {
  await aPhone(page);
  // Cabin is open while the call carries the address of Home, so the live view must not depend on
  // the panel shown.
  await openPage(page, 'Cabin', 'Events');
  await expect.poll(() => ring(clouds)).toEqual({ 'anna@example.com': 1 });
  await expect(live(page)).toContainText('Doorbell call');
  const picture = live(page).getByRole('img', { name: 'Front door' });
  await expect(picture).toBeVisible();
  const before = await picture.screenshot();
  // A still image would pass a check for visibility. Only a later screenshot that differs from the
  // first proves that the picture moves.
  await expect.poll(async () => before.equals(await picture.screenshot())).toBe(false);
  expect(await viewers(clouds)).toEqual([DOORBELL]);

  // It breaks off, and comes back.
  await clouds.fail({ service: 'cameras', drop: true });
  // The message has to take the place of the picture, so that a frozen last frame does not pass
  // for a live one.
  await expect(live(page)).toContainText('The live picture has stopped.');
  await expect(picture).toBeHidden();
  await clouds.recover();
  await live(page).getByRole('button', { name: 'Retry' }).click();
  await expect(picture).toBeVisible();
  await live(page).getByRole('button', { name: 'Close' }).click();
  // Closing must end the stream on the server as well, not just hide it. This is polled because
  // the release may come a little after the click.
  await expect.poll(() => viewers(clouds)).toEqual([]);
  await expect(page).toHaveURL(/Cabin.*\/events/);
});

test('a tap on the message of a ring opens the app and the door, once', async ({ page, clouds }) => {
  await aPhone(page, { openedBy: call });
  // The panel that was open when the app was closed opens again, below the live picture.
  const last = JSON.stringify({ 'app.macAndName': JSON.stringify('Lake-crow-001D94061A02') });
  // The value is JSON within JSON, since the stored panel name is itself kept as JSON text. This
  // script and the one of `aPhone` write different keys, so their order does not matter.
  await page.addInitScript(last => (localStorage['app.lastPanel'] ??= last), last);
  await signIn(page);
  await page.waitForURL('**/control');
  await expect(live(page).getByRole('img', { name: 'Front door' })).toBeVisible();
  // The call was handed over at the start, and it may open only one live view, even though the
  // last panel is being opened too.
  await expect(page.locator('app-live-view')).toHaveCount(1);
  await live(page).getByRole('button', { name: 'Close' }).click();

  // With the doorbell removed, the same ring must end in a message, leaving neither an empty live
  // view nor a stream behind.
  await clouds.change({ cameras: { devices: { [DOORBELL]: null } } });
  await expect.poll(() => ring(clouds)).toEqual({ 'anna@example.com': 1 });
  await expect(page.getByRole('alertdialog')).toContainText('Device not available');
  await expect(page.locator('app-live-view')).toHaveCount(0);
  await expect.poll(() => viewers(clouds)).toEqual([]);
});

/** As the settings of the cameras keep it: the driveway stands on the control page. */
const chooseDriveway = (page: Page) =>
  page.addInitScript(
    ([home, deviceId]) => {
      // This function runs in the browser, where the constants of the test do not exist, so the
      // address and the device ID come in as its argument.
      const entry = { deviceName: 'Garden', channelName: 'Driveway', deviceId, channelId: '0', show: true, image: null };
      localStorage[`app.controlPageDahuaDevices-${home}`] ??= JSON.stringify([entry]);
    },
    [HOME, GARDEN],
  );
const card = (page: Page) => page.locator('app-cameras-card');

test('tokens of cameras that ran out are renewed unseen', async ({ page, clouds }) => {
  await aPhone(page);
  await chooseDriveway(page);
  await signIn(page);
  await page.locator('app-panel-card', { hasText: 'Home' }).getByRole('button').click();
  await expect(card(page)).toContainText('Driveway');
  // Keeps the last part of each request path, which names the method called. The list grows with
  // every request, so slicing it at an earlier length leaves what was asked since then.
  const asked = async () => (await clouds.requests('cameras')).map(({ path }) => path.split('/').at(-1));
  expect(await asked()).toContain('subAccountToken');

  // Who goes on to the next page waits for no token.
  const before = (await asked()).length;
  await choose(page, 'Dahua devices');
  await expect(page.getByRole('heading', { name: 'Garden' })).toBeVisible();
  // The pattern catches any method with "token" in its name or "account" at its end, in any case.
  // An empty result shows that the tokens already fetched were used again.
  expect((await asked()).slice(before).filter(method => /token|account$/i.test(method))).toEqual([]);

  // Voids the tokens on the server while the app still holds its own. This is repeated before the
  // live view and before the long list, so each of them has to renew by itself, without an alert.
  await clouds.change({ cameras: { tokens: null } });
  await choose(page, 'Control');
  await expect(card(page)).toContainText('Driveway');
  await clouds.change({ cameras: { tokens: null } });
  await expect.poll(() => ring(clouds)).toEqual({ 'anna@example.com': 1 });
  await expect(live(page)).toContainText('Doorbell call');
  await live(page).getByRole('button', { name: 'Close' }).click();

  // Makes CAM100 to CAM121. Together with the three cameras the account has already, that gives
  // the 25 expected below, and the heading of CAM121 shows that the list was read to its end.
  const more = Object.fromEntries(Array.from({ length: 22 }, (_, index) => [`CAM${100 + index}`, { accounts: [HOME], status: 'offline' }]));
  await clouds.change({ cameras: { tokens: null, devices: more } });
  await choose(page, 'Dahua devices');
  await expect(page.getByRole('heading', { name: 'CAM121' })).toBeAttached();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  const { cameras } = await clouds.state();
  const ids = Object.keys(cameras.devices).filter(id => cameras.devices[id].accounts.includes(HOME));
  expect(ids).toHaveLength(25);
  // The saved document must hold the same IDs in the same order. It is polled because saving may
  // finish after the page has been drawn.
  await expect.poll(async () => (await clouds.state()).documents['DahuaDevices/home'].devices).toEqual(ids);
});

test('without the platform of the cameras the home is armed as ever', async ({ page, clouds }) => {
  await clouds.fail({ service: 'cameras', drop: true });
  await chooseDriveway(page);
  await signIn(page);
  await page.locator('app-panel-card', { hasText: 'Home' }).getByRole('button').click();
  await expect(card(page).getByRole('button', { name: 'Retry' })).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // The button is held for 900 ms instead of clicked. The hover comes first because `mouse.down`
  // presses wherever the pointer is, and `exact` keeps longer names that contain "arm" out of the
  // match.
  await page.locator('.arm-row').getByRole('button', { name: 'Arm', exact: true }).hover();
  await page.mouse.down();
  await page.waitForTimeout(900);
  await page.mouse.up();
  await expect(page.locator('.state-line')).toContainText('Armed');

  await choose(page, 'Dahua devices');
  const retry = page.locator('app-dahua-devices').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  // A failed request must not look like an empty list. Checking this after Retry has appeared
  // matters, as the text would also be absent while the page is still loading.
  await expect(page.getByText('No devices')).toHaveCount(0);
  await clouds.recover();
  await retry.click();
  await expect(page.getByRole('heading', { name: 'Garden' })).toBeVisible();
});
