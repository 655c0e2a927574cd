// A cloud may tell something that the app doesn't know: that takes away one line at most, and never the way to disarm.
import type { Page } from '@playwright/test';
import { choose, expect, hold, signIn, test } from './journey.ts';

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value);

/** Every list of records begins with one that makes no sense, or of which only the id does. */
function withOddRecords(reply: unknown, hasId: boolean): unknown {
  if (Array.isArray(reply)) {
    const list: unknown[] = reply.map(one => withOddRecords(one, hasId));
    const [first] = reply as unknown[];
    if (!isRecord(first)) return list;
    const odd = Object.fromEntries(Object.keys(first).map(name => [name, hasId ? 'odd' : null]));
    const id = Object.keys(first).find(name => /^(id|device_number|partition)$/.test(name));
    return [{ ...odd, ...(hasId && id && { [id]: typeof first[id] === 'number' ? 77 : 'ODD77' }) }, ...list];
  }
  return isRecord(reply) ? Object.fromEntries(Object.entries(reply).map(([name, value]) => [name, withOddRecords(value, hasId)])) : reply;
}

async function makeOdd(page: Page, clouds: string, hasId: boolean): Promise<void> {
  await page.route(`${clouds}/**`, async route => {
    const response = await route.fetch();
    if (route.request().method() !== 'GET' && !/powermanage|pm\d/.test(route.request().url())) return route.fulfill({ response });
    const json = (await response.json().catch(() => undefined)) as unknown;
    return route.fulfill(json === undefined ? { response } : { response, json: withOddRecords(json, hasId) });
  });
}

// What is still on its way then fails with the page.
test.afterEach(({ page }) => page.unrouteAll({ behavior: 'ignoreErrors' }));

const content = (page: Page) => page.locator('ion-router-outlet .ion-page:not(.ion-page-hidden)').last();
/** Without times and other numbers, which change by themselves, as cameras do that wake up. */
async function linesOf(page: Page): Promise<string[]> {
  const text = await content(page).innerText();
  return [...new Set(text.split('\n').map(line => line.trim()))].filter(line => line.length > 2 && !/\d|Sleeping/.test(line));
}

for (const [system, isLeaving] of [
  ['Home', true],
  ['Cabin', true],
  ['Flat', false],
] as const) {
  test(`${system}: odd records take away nothing else, and the home can be armed and disarmed`, async ({ page, clouds }) => {
    test.setTimeout(300_000);
    const vendors = clouds.app.replace(/\d+$/, port => String(Number(port) + 1));
    await signIn(page);
    await page.locator('app-panel-card', { hasText: system }).getByRole('button').click();
    await page.waitForURL('**/control');
    await page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
    const entries = (await page.getByRole('navigation').getByRole('link').allInnerTexts())
      .map(text => text.trim())
      .filter(text => text && !/switch/i.test(text) && (text !== 'NEXA' || system === 'Flat')); // elsewhere it asks for an account;
    await page.keyboard.press('Escape');
    const before = new Map<string, string[]>();
    for (const entry of entries) {
      await choose(page, entry);
      await page.waitForTimeout(3000); // until all has come
      await expect(content(page)).not.toContainText('State not known yet', { timeout: 30_000 });
      before.set(entry, await linesOf(page));
    }
    for (const hasId of [false, true]) {
      await page.unrouteAll({ behavior: 'wait' });
      await makeOdd(page, vendors, hasId);
      // These begin with the first of a list, or show only the newest.
      for (const entry of entries.filter(entry => !hasId || !['Control', 'NEXA'].includes(entry))) {
        await choose(page, entry);
        const missing = async () => {
          const now = await linesOf(page);
          return before.get(entry)!.filter(line => !now.includes(line));
        };
        await expect.poll(missing, { message: `${entry}, ${hasId ? 'with ids' : 'without ids'}` }).toEqual([]);
      }
    }
    await choose(page, 'Control');
    await page.locator('.area-chips').getByRole('button').nth(1).click(); // the first one is odd
    await hold(page, 'Arm');
    if (isLeaving) await expect(page.getByRole('button', { name: 'Abort' })).toBeVisible();
    await expect(page.locator('.state-line')).toContainText('Armed', { timeout: 30_000 });
    await page.locator('.arm-row').getByRole('button', { name: 'Disarm', exact: true }).click();
    await expect(page.locator('.state-line')).toContainText('Disarmed', { timeout: 20_000 });
  });
}

test('a hub that tells no more than which groups it has can be disarmed', async ({ page, clouds }) => {
  const groups = async () => Object.values((await clouds.state()).hub.hubs['00F1A701'].groups as Record<string, Fields>);
  await clouds.change({ hub: { hubs: { '00F1A701': { groups: Object.fromEntries((await groups()).map(({ id }) => [id, { state: 'ARMED' }])) } } } });
  const bare = ({ id, groupsEnabled }: Fields) => ({ id, groupsEnabled });
  await page.route(/\/hubs\/\w+(\/groups)?$/, async route => {
    const response = await route.fetch();
    const json = (await response.json()) as Fields | Fields[];
    await route.fulfill({ response, json: Array.isArray(json) ? json.map(bare) : bare(json) });
  });
  await signIn(page);
  await page.locator('app-panel-card', { hasText: 'Flat' }).getByRole('button').click();
  await expect(page.locator('.state-line')).toContainText('Unknown');
  await page.locator('.arm-row').getByRole('button', { name: 'Disarm', exact: true }).click();
  await expect.poll(async () => (await groups()).map(({ state }) => state)).toContain('DISARMED');
});
