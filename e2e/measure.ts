// Not a check: it tells how long people wait for the built app, on a phone four times slower than this machine and a weak network.
import type { Page } from '@playwright/test';
import { PASSWORD, choose, expect, test, type Clouds } from './journey.ts';

const [HOME, FLAT] = ['001D94061A01', '00F1A701'];

/** 1.6 Mbit/s, and 150 ms until an answer begins. */
async function slowDown(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.emulateNetworkConditions', { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 93_750 });
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 });
}
const tell = (what: string, value: string) => console.log(`${what.padEnd(52)} ${value}`);
async function timed(what: string, act: () => Promise<unknown>): Promise<void> {
  const start = Date.now();
  await act();
  tell(what, `${((Date.now() - start) / 1000).toFixed(1)} s`);
}
const cards = (page: Page) => page.locator('app-panel-card');
const shown = (page: Page, what: string) => page.waitForSelector(what, { timeout: 120_000 });

async function signIn(page: Page): Promise<void> {
  await page.goto('/');
  await page.getByLabel('E-mail').fill('anna@example.com');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.waitForTimeout(4000);
}
const enter = (page: Page) => page.getByRole('button', { name: 'Sign in' }).click();
async function openFlat(page: Page): Promise<void> {
  await signIn(page);
  await enter(page);
  await cards(page).filter({ hasText: 'Flat' }).getByRole('button').click();
  await shown(page, '.state-line');
  await page.waitForTimeout(8000); // until the cards are read
}

test('the form', async ({ page }) => {
  await slowDown(page);
  await page.goto('/', { waitUntil: 'commit' });
  await shown(page, 'sh-login ion-input input');
  const scripts = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(entry => (entry.name.endsWith('.js') ? [(entry as PerformanceResourceTiming).encodedBodySize] : [])),
  );
  tell('Scripts until the sign-in form shows', `${Math.round(scripts.reduce((sum, size) => sum + size, 0) / 1000)} kB, ${scripts.length} files`);
  const paint = await page.evaluate(
    () =>
      new Promise<number>(resolve =>
        setTimeout(() => {
          new PerformanceObserver(list => resolve(list.getEntries().at(-1)!.startTime)).observe({ type: 'largest-contentful-paint', buffered: true });
        }, 3000),
      ),
  );
  tell('Largest paint of the form', `${(paint / 1000).toFixed(1)} s`);
});

test('the list and a system', async ({ page }) => {
  await slowDown(page);
  await signIn(page);
  await timed('"Sign in", 4 s after the form, until 7 systems stand', async () => {
    await enter(page);
    await expect(cards(page)).toHaveCount(7, { timeout: 60_000 });
  });
  await page.waitForTimeout(5000);
  await timed('Tap on a system until its state', async () => {
    await cards(page).filter({ hasText: 'Home' }).getByRole('button').click();
    await shown(page, '.state-line');
  });
});

test('a remembered person', async ({ page, context }) => {
  await signIn(page);
  await page.getByText('Remember me').click();
  await enter(page);
  await expect(cards(page)).toHaveCount(7);
  const next = await context.newPage();
  await page.close();
  await (await context.newCDPSession(next)).send('Network.clearBrowserCache');
  await slowDown(next);
  await timed('Start with "Remember me" until 7 systems stand', async () => {
    await next.goto('/', { waitUntil: 'commit' });
    await expect(cards(next)).toHaveCount(7, { timeout: 60_000 });
  });
});

for (const count of [21, 420])
  test(`${count} devices of a hub`, async ({ page, clouds }) => {
    const { devices } = (await clouds.state()).hub.hubs[FLAT];
    const [one] = Object.values<{ id: string; deviceName: string }>(devices);
    const more = Array.from({ length: count - Object.keys(devices).length }, (_, index) => `9${String(index).padStart(7, '0')}`);
    await clouds.change({ hub: { hubs: { [FLAT]: { devices: Object.fromEntries(more.map(id => [id, { ...one, id, deviceName: `Sensor ${id}` }])) } } } });
    await openFlat(page);
    await slowDown(page);
    await timed(`Devices of a hub: first rows of ${count}`, async () => {
      await choose(page, 'Devices');
      await shown(page, 'app-zones ion-item');
    });
  });

test('the pictures of 57 cameras', async ({ page, clouds }) => {
  await addCameras(clouds, 54);
  await signIn(page);
  await enter(page);
  await cards(page).filter({ hasText: 'Home' }).getByRole('button').click();
  await shown(page, '.state-line');
  await page.waitForTimeout(8000);
  await slowDown(page);
  await timed('57 cameras: all pictures asked for', async () => {
    const before = (await clouds.requests('cameras')).length;
    await choose(page, 'Dahua devices');
    const pictures = async () => (await clouds.requests('cameras')).slice(before).filter(({ path }) => /snap/i.test(path)).length;
    await expect.poll(pictures, { timeout: 120_000, intervals: [250] }).toBeGreaterThanOrEqual(55);
  });
});

async function addCameras(clouds: Clouds, count: number): Promise<void> {
  const { cameras } = await clouds.state();
  const [one] = Object.values<{ accounts: string[]; channels: object[] }>(cameras.devices).filter(({ accounts }) => accounts.includes(HOME));
  const names = Array.from({ length: count }, (_, index) => `7A0C9XXX${String(index).padStart(4, '0')}`);
  await clouds.change({ cameras: { devices: Object.fromEntries(names.map(id => [id, { ...one, name: id }])) } });
}
