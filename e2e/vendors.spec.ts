import type { Page } from '@playwright/test';
import { expect, signIn, test, type Clouds } from './journey.ts';

/** Browsers and phones reach the vendors' clouds with clients of their own. */
const CLIENTS = { browser: {}, phone: { native: 'android', app: { name: 'Norvane', packageName: 'norvane', versionNumber: '3.0.0', versionCode: '1' } } };
const ANNA = 'anna@example.com';

const state = (page: Page) => page.locator('.state-line');
const menuOf = (page: Page) => page.getByRole('navigation');
const openMenu = (page: Page) => page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
/** What a phone does when the app comes back from the background. */
const comeBack = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

async function openSystem(page: Page, name: string): Promise<void> {
  await page.locator('app-panel-card', { hasText: name }).getByRole('button').click();
  await page.waitForURL('**/control');
}

async function arm(page: Page): Promise<void> {
  await page.locator('.arm-row').getByRole('button', { name: 'Arm', exact: true }).hover();
  await page.mouse.down();
  await page.waitForTimeout(900);
  await page.mouse.up();
}

/** The clouds' tokens of all sessions. */
async function tokensOf(clouds: Clouds): Promise<string[]> {
  const { crow, powermanage, hub } = await clouds.state();
  const servers = Object.values<{ userTokens: object; sessions: object }>(powermanage.servers);
  const tables = [...servers.flatMap(({ userTokens, sessions }) => [userTokens, sessions]), hub.sessions, hub.refreshTokens];
  return [...crow.accounts[ANNA].tokens, ...tables.flatMap(table => Object.keys(table))];
}

for (const [client, phone] of Object.entries(CLIENTS)) {
  test.describe(`with the ${client}'s client`, () => {
    test.beforeEach(({ page }) => page.addInitScript(simulated => localStorage.setItem('simulated-phone', JSON.stringify(simulated)), phone));

    test('a system of each vendor is opened, armed and read, each with its own tokens', async ({ page, clouds }) => {
      test.slow();
      await signIn(page);
      for (const system of ['Home', 'Workshop', 'Flat', 'Cabin']) {
        await openSystem(page, system);
        await expect(state(page)).toContainText('Disarmed');
        await arm(page);
        await expect(state(page)).toContainText('Armed', { timeout: 30_000 });
        await openMenu(page);
        await menuOf(page).getByRole('link', { name: 'Events' }).click();
        await expect(page.locator('app-event-row').first()).toContainText('Anna Berg');
        await openMenu(page);
        if (system !== 'Cabin') await menuOf(page).getByRole('link', { name: 'Switch Panel' }).click();
      }
      const tokens = await tokensOf(clouds);
      await menuOf(page).getByRole('button', { name: 'Logout' }).click();
      await page.waitForURL('**/login');

      const journal = await clouds.requests();
      for (const [service, own] of [
        ['crow', ['authorization']],
        ['hub', ['x-api-key', 'x-session-token']],
        ['powermanage', ['user-token', 'session-token']],
      ] as const) {
        const requests = journal.filter(entry => entry.service === service);
        const foreign = requests.flatMap(({ headers }) =>
          headers.filter((name: string) => /authorization|api-key|token|crow/.test(name) && !own.includes(name as never)),
        );
        expect([requests.length > 5, foreign]).toEqual([true, []]);
        expect([...new Set(requests.filter(({ headers }) => headers.includes(own.at(-1))).map(({ caller }) => caller))]).toEqual([ANNA]);
      }
      const goodbyes = journal.filter(({ path }) => /\/logout\/?$/.test(path)).map(({ service, caller, status }) => [service, caller, status]);
      expect(goodbyes.sort()).toEqual([
        ['crow', ANNA, 200],
        ['powermanage', ANNA, 200],
      ]);
      expect(tokens.length).toBeGreaterThan(5);
      expect(tokens.filter(token => JSON.stringify(journal).includes(token))).toEqual([]);
    });

    test('a cloud that is silent, away or talks nonsense ends each reading in time, and all is well when it is back', async ({ page, clouds }) => {
      await page.clock.install();
      await signIn(page);
      await openSystem(page, 'Home');
      await expect(state(page)).toContainText('Disarmed');
      const faults = [{ delay: 120_000 }, { drop: true }, { body: '<html>Soon back</html>' }];
      for (const fault of faults) {
        await clouds.fail({ service: 'crow', ...fault });
        await comeBack(page);
        if (fault.delay) {
          await page.waitForTimeout(1000);
          await expect(state(page)).not.toContainText('Not up to date');
          await page.clock.fastForward(30_000);
        }
        await expect(state(page)).toContainText('Not up to date');
        await clouds.recover();
        if (fault.delay) await clouds.fail({ service: 'crow', drop: true }); // or its connections stay taken
        await clouds.recover();
        await comeBack(page);
        await expect(state(page)).not.toContainText('Not up to date');
      }
    });
  });
}

test('a hub renews a session that has run out once for all readings, and a broken connection sends nobody back to the list', async ({ page, clouds }) => {
  await signIn(page);
  await openSystem(page, 'Flat');
  await expect(state(page)).toContainText('Disarmed');
  const address = page.url();
  await page.goto('about:blank');
  await clouds.change({ hub: { sessions: null } });
  await clouds.fail({ service: 'hub', match: '/api/refresh', drop: true });
  await page.goto(address);
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  await expect(page).toHaveURL(/control$/);

  await clouds.recover();
  const before = (await clouds.requests('hub')).length;
  await retry.click();
  await expect(state(page)).toContainText('Disarmed');
  await openMenu(page);
  await menuOf(page).getByRole('link', { name: 'Devices', exact: true }).click(); // reads each of them
  const later = async () => (await clouds.requests('hub')).slice(before);
  await expect.poll(async () => (await later()).length).toBeGreaterThan(10);
  // The refusal that tells of the end of the session is all that fails.
  expect((await later()).filter(({ status }) => status !== 200 && status !== 401)).toEqual([]);
  const renewals = (await later()).filter(({ path }) => path.endsWith('/api/refresh'));
  expect(renewals.map(({ caller, status }) => [caller, status])).toEqual([[ANNA, 200]]);
});
