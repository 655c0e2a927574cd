import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { PASSWORD, expect, passArrival, signIn, test, type Clouds } from './journey.ts';

const cards = (page: Page) => page.locator('app-panel-card');
const card = (page: Page, name: string) => cards(page).filter({ hasText: name });

/** What the vendors' clouds were asked so far, as soon as the app has asked for all that it needs. */
async function requestsOf(clouds: Clouds): Promise<{ at: string; path: string }[]> {
  const read = async () => (await clouds.requests()).filter(({ service }) => ['crow', 'powermanage', 'hub'].includes(service));
  for (let requests = await read(); ;) {
    await new Promise(resolve => setTimeout(resolve, 700));
    const newer = await read();
    if (newer.length === requests.length) return newer;
    requests = newer;
  }
}

/** Taps a system and waits for its control page. Returns what was asked on the way. */
async function open(page: Page, clouds: Clouds, name: string): Promise<{ at: string; path: string }[]> {
  await expect(card(page, name)).toBeVisible();
  const before = await requestsOf(clouds);
  await card(page, name).getByRole('button').click();
  await page.waitForURL('**/control');
  return (await requestsOf(clouds)).slice(before.length);
}

async function backToList(page: Page): Promise<void> {
  await page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
  await page.getByRole('link', { name: 'Switch panel' }).click();
  await expect(cards(page).first()).toBeVisible();
}

test('all systems stand in one list, which follows the contracts and can be searched', async ({ page, clouds }) => {
  await clouds.change({
    crow: { panels: { '001D94061A02': { state: 'OFFLINE' } } },
    documents: { 'Systems/flat': { users: { 0: { panelName: 'Café' } } } },
  });
  await signIn(page);
  await expect(cards(page)).toHaveText([
    'Cabin (C4B1N0)',
    'Café (00F1A701)',
    'Harbour (A4B0A2)',
    'Home ONLINE',
    'Lake-house (old) 50% #2/B OFFLINE',
    'Old shop DEACTIVATED',
    'Workshop (30C5F0)',
  ]);
  expect((await new AxeBuilder({ page }).disableRules('meta-viewport').analyze()).violations).toEqual([]);

  for (const name of ['Lake-house', 'Old shop']) await card(page, name).click();
  await expect(page).toHaveURL(/\/start-panel$/);

  await clouds.change({ documents: { 'Systems/cabin': { contractState: 'Terminated' }, 'Systems/old-shop': { contractState: 'Accepted' } } });
  await expect(card(page, 'Cabin')).toContainText('DEACTIVATED');
  await expect(card(page, 'Old shop')).toContainText('ONLINE');

  await page.getByPlaceholder('Search panel...').fill('cafe');
  await expect(cards(page)).toHaveText([/Café/]);
});

test('every system opens, and nothing is asked twice on the way', async ({ page, clouds }) => {
  await page.clock.install();
  await signIn(page);
  await passArrival(page);
  for (const name of ['Home', 'Lake-house', 'Cabin', 'Harbour', 'Workshop', 'Flat']) {
    const asked = (await open(page, clouds, name)).map(({ at: _, ...request }) => JSON.stringify(request));
    // Except what the user may do at a hub: first to open it, then with each reading of it.
    const repeated = asked.filter((request, index) => asked.indexOf(request) !== index && !/hubs\/\w+\/users\/\w+"/.test(request));
    expect(repeated).toEqual([]);
    await backToList(page);
  }
  const signIns = (await clouds.requests('powermanage')).filter(({ path }) => path.endsWith('/auth'));
  expect(signIns.map(({ path }) => path.match(/pm\d/)[0]).sort()).toEqual(['pm8', 'pm9']);
});

test('the second tap of somebody in a hurry disarms nothing', async ({ page, clouds }) => {
  const groups = async () => (await clouds.state()).hub.hubs['00F1A701'].groups;
  await clouds.change({ hub: { hubs: { '00F1A701': { groups: { '00000001': { state: 'ARMED' } } } } } });
  const before = await groups();
  await signIn(page);
  await expect(cards(page)).toHaveCount(7);
  await page.waitForTimeout(1000); // until somebody has found it
  const { x, y, width, height } = (await card(page, 'Flat').getByRole('button').boundingBox())!;
  for (let tap = 0; tap < 2; tap++) {
    await page.touchscreen.tap(x + width / 2, y + height / 2);
    await page.waitForTimeout(300);
  }
  await expect(page.locator('.state-line')).toContainText('Armed');
  await requestsOf(clouds);
  expect(await groups()).toEqual(before);
});

test('a wrong code is asked for until it is right, and then never again', async ({ page, clouds }) => {
  const users = async () => (await clouds.state()).documents['Systems/cabin'].users;
  const before = await users();
  await clouds.change({ documents: { 'Systems/cabin': { users: { 0: { userCode: '9999' } } } } });
  await signIn(page);
  const dialog = page.getByRole('alertdialog');
  for (const code of ['8888', '1234']) {
    await card(page, 'Cabin').getByRole('button').click();
    await expect(dialog).toContainText('Unlocking Tyco/Visonic panel');
    await dialog.getByPlaceholder('User code').fill(code);
    await dialog.getByRole('button', { name: 'Ok' }).click();
    if (code === '1234') break;
    await expect(dialog).toContainText('User code is wrong');
    await dialog.getByRole('button', { name: 'Ok' }).click();
    await expect(dialog).toBeHidden();
  }
  await page.waitForURL('**/control');
  await expect.poll(users).toEqual(before);
  await backToList(page);
  await open(page, clouds, 'Cabin');
});

test("a silent cloud doesn't hide the others' systems", async ({ page, clouds }) => {
  await clouds.fail({ service: 'crow', match: 'GET', delay: 8000 });
  await signIn(page);
  await expect(card(page, 'Cabin')).toBeVisible({ timeout: 4000 });
  await expect(card(page, 'Home')).toBeHidden();
  await expect(card(page, 'Home')).toBeVisible();
});

test('after all PowerManage sessions were ended, each system opens with one sign-in at its own server', async ({ page, clouds }) => {
  await signIn(page);
  for (const [name, host] of [
    ['Cabin', 'pm9.example.com'],
    ['Harbour', 'pm8.example.com'],
  ] as const) {
    await expect(card(page, name)).toBeVisible();
    await requestsOf(clouds);
    await clouds.change({ powermanage: { servers: { 'pm9.example.com': { userTokens: null }, 'pm8.example.com': { userTokens: null } } } });
    const signIns = (await open(page, clouds, name)).filter(({ path }) => path.endsWith('/auth'));
    expect(signIns.map(({ path }) => path)).toEqual([expect.stringContaining(host)]);
    await backToList(page);
  }
});

test('the app opens again with the panel that was open', async ({ page, clouds }) => {
  await signIn(page);
  await page.evaluate(() => localStorage.setItem('app.remember_me', 'true'));
  for (const name of ['Harbour', 'Home']) {
    await open(page, clouds, name);
    // A panel stays in the user's Crow account when the back office tells them nothing about it any more.
    if (name === 'Home') await clouds.change({ documents: { 'Systems/home': { cUserEmail: 'olav@example.com', users: [], activeUsers: [] } } });
    await page.goto('/');
    await page.waitForURL(new RegExp(`/main/${name}-.*/control`));
    await backToList(page);
  }
});

/** How many scripts were asked for between the tap and the moment when `what` stood there. */
async function scriptsUntil(page: Page, tap: () => Promise<void>, what: string, count = 1): Promise<number> {
  const stands = page.evaluate(
    ([what, count]) =>
      new Promise<[number, number]>(resolve => {
        const begin = performance.now();
        const look = () => document.querySelectorAll(what).length >= count && resolve([begin, performance.now()]);
        new MutationObserver(look).observe(document, { childList: true, subtree: true });
      }),
    [what, count] as const,
  );
  await tap();
  const [begin, end] = await stands;
  const times = await page.evaluate(() => performance.getEntriesByType('resource').flatMap(({ name, startTime }) => (name.endsWith('.js') ? [startTime] : [])));
  return times.filter(time => time > begin && time < end).length;
}

test('what people tap next has come before: hardly a script is loaded then', async ({ page }) => {
  await page.goto('/');
  await page.getByLabel('E-mail').fill('anna@example.com');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.waitForTimeout(4000);
  expect(await scriptsUntil(page, () => page.getByRole('button', { name: 'Sign in' }).click(), 'app-panel-card', 7)).toBeLessThanOrEqual(3);
  await page.waitForTimeout(5000);
  expect(await scriptsUntil(page, () => card(page, 'Home').getByRole('button').click(), '.state-line')).toBeLessThanOrEqual(5);
});
