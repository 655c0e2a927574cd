import type { Page } from '@playwright/test';
import { PASSWORD, choose, expect, hold, signIn, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const ADDRESS = '/widget-select?widgetId=12&email=anna%40example.com&password=Widget-4711';

test.describe.configure({ timeout: 120_000 }); // each tells a long story

const become = (page: Page, more: object = {}) =>
  page.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), {
    native: 'android',
    app: { name: 'Home', packageName: 'com.example.home', versionNumber: '3.0.0', versionCode: '7' },
    ...more,
  });
const phone = (page: Page) => page.evaluate(() => JSON.parse(localStorage['simulated-phone']));

const logged = async (clouds: Clouds, word: string) =>
  Object.entries<{ title: string }>((await clouds.state()).documents)
    .filter(([path, { title }]) => path.startsWith('SystemLog/') && title.includes(word))
    .map(([, { title }]) => title)
    .sort();

async function openHome(page: Page): Promise<void> {
  await page.locator('app-panel-card', { hasText: 'Home' }).getByRole('button').click();
  await expect(page.locator('.state-line')).toContainText('Disarmed');
}

test('a widget is bound to an area, after the sign-in and though the cloud is away for a while; its password is nowhere to be read', async ({
  page,
  clouds,
}) => {
  await become(page);
  await page.goto(ADDRESS);
  await expect(page).toHaveURL(/\/login$/);
  await page.getByLabel('E-mail').fill('anna@example.com');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await clouds.fail({ service: 'crow', drop: true });
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expect(page).toHaveURL(/\/widget-select$/);
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible({ timeout: 20_000 });
  await clouds.recover();
  await retry.click();
  const ended = page.locator('ion-item', { hasText: 'Old shop' });
  await expect(ended).toContainText('Deactivated');
  await expect(ended.getByRole('button')).toHaveCount(0);
  await page.getByRole('button', { name: 'Home', exact: true }).click();
  const { areas } = (await clouds.state()).crow.panels[HOME];
  const [[id, { name }]] = Object.entries<{ name: string }>(areas) as [[string, { name: string }]];
  await page.getByRole('button', { name, exact: true }).click();
  await page.getByRole('button', { name: 'Create widget' }).click();
  await expect(page).toHaveURL('about:blank'); // the app has closed itself

  await page.goto('/');
  const { tokens } = (await clouds.state()).crow.accounts['anna@example.com'];
  const { widget } = await phone(page);
  expect(tokens.map((token: string) => `12-${token}-${HOME}-${id}-anna@example.com-Widget-4711`)).toContain(widget);
  expect(JSON.stringify([await clouds.state(), await clouds.requests()])).not.toContain('Widget-4711');
});

test('an update is offered once the home is in view, and installed when people leave from there, and nothing goes on', async ({ page, clouds, context }) => {
  await become(page, { update: { versionCode: '8' } });
  const questions: string[] = [];
  page.on('dialog', async dialog => {
    questions.push(dialog.message());
    await (questions.length === 1 ? dialog.dismiss() : dialog.accept());
  });
  await signIn(page);
  await openHome(page);
  await expect.poll(() => logged(clouds, 'UPDATE')).toEqual(['UPDATE_AVAILABLE', 'UPDATE_CANCELED']);
  await expect(page.locator('ion-toast')).toHaveCount(0);

  // The next start of the app asks again.
  await page.goto('/');
  await signIn(page);
  await expect.poll(() => logged(clouds, 'UPDATE_ACCEPTED')).toHaveLength(1);
  expect(questions).toHaveLength(2);
  const isInstalled = async () => {
    await page.evaluate(() => {
      for (const state of ['hidden', 'visible']) {
        Object.defineProperty(document, 'visibilityState', { configurable: true, get: () => state });
        document.dispatchEvent(new Event('visibilitychange'));
      }
    });
    return !!(await phone(page)).update.isInstalled;
  };
  const state = page.locator('.state-line');

  await expect(state).toContainText('Disarmed');
  await hold(page, 'Arm');
  await expect(page.getByRole('button', { name: 'Abort' })).toBeVisible();
  expect(await isInstalled()).toBe(false); // people leave the house, and watch the countdown on the way
  await page.getByRole('button', { name: 'Abort' }).click();
  await expect(page.getByRole('button', { name: 'Abort' })).toBeHidden();

  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 59.9127, longitude: 10.7461 });
  await choose(page, 'Zadazo Ra Zeru');
  await page.getByRole('button', { name: 'OK' }).click();
  expect(await isInstalled()).toBe(false); // from another page
  await page.getByRole('button', { name: 'I need assistance now!' }).click();
  await expect(page.getByRole('button', { name: 'End session' })).toBeVisible();
  await choose(page, 'Control');
  await expect(state).toContainText('Disarmed');
  expect(await isInstalled()).toBe(false); // somebody is called for help
  await choose(page, 'Zadazo Ra Zeru');
  await page.getByRole('button', { name: 'End session' }).click();
  await expect(page.getByRole('button', { name: 'End session' })).toHaveCount(0);

  await choose(page, 'Control');
  await expect(state).toContainText('Disarmed');
  await expect.poll(isInstalled).toBe(true);
});

test('a lost connection is told once, a short break not at all', async ({ page, clouds }) => {
  const message = page.getByText('Failed to connect to the server');
  await signIn(page);
  await openHome(page);
  await clouds.fail({ service: 'database', drop: true });
  await page.waitForTimeout(2500);
  await clouds.recover();
  await page.waitForTimeout(4000);
  await expect(message).toHaveCount(0);
  await clouds.fail({ service: 'database', drop: true });
  await expect(message).toBeVisible();
  await page.waitForTimeout(3000);
  await clouds.recover();
  await expect.poll(() => logged(clouds, 'FAILED_CONNECT')).toEqual(['FAILED_CONNECT']);
});
