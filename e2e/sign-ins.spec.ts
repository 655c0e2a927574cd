// Who gets into which home: after a new start, in several tabs, and when sessions end.
import type { Page } from '@playwright/test';
import { expect, pull, signIn, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const CABIN = 'C4B1N0';

const form = (page: Page) => page.getByRole('button', { name: 'Sign in' });
const circle = (page: Page, name: string) => page.locator('.arm-row').getByRole('button', { name, exact: true });
const homeStates = async (clouds: Clouds) => Object.values<{ state: string }>((await clouds.state()).crow.panels[HOME].areas).map(({ state }) => state);
const partitionsOf = async (clouds: Clouds, serial: string) => JSON.stringify((await clouds.state()).powermanage.panels[serial].partitions);

async function choose(page: Page, system: string): Promise<void> {
  await page.locator('app-panel-card', { hasText: system }).getByRole('button').click();
  await page.waitForURL('**/control');
  await expect(page.locator('.state-line')).toBeVisible();
}

async function switchTo(page: Page, system: string): Promise<void> {
  await page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
  await page.getByRole('navigation').getByRole('link', { name: 'Switch Panel' }).click();
  await choose(page, system);
}

async function arm(page: Page): Promise<void> {
  await circle(page, 'Arm').hover();
  await page.mouse.down();
  await page.waitForTimeout(900);
  await page.mouse.up();
}

test('a new start asks who is there, unless people wanted to be remembered', async ({ page, context }) => {
  await signIn(page);
  await choose(page, 'Home');
  const address = page.url();
  await page.reload();
  await expect(page.locator('.state-line')).toContainText('Disarmed');
  expect(page.url()).toBe(address);

  // A new tab is a new start: it shares what lies on the phone, and nothing of this run.
  const next = await context.newPage();
  for (const path of [address, '/start-panel', '/alarms', '/zwave']) {
    await next.goto(path);
    await expect(form(next)).toBeVisible();
  }
  await next.getByRole('button', { name: 'Old account' }).click();
  await next.waitForURL('**/norvane1-migration');
  await next.goBack();
  await expect(form(next)).toBeVisible();
  await expect(next).toHaveURL(/\/login$/);

  await page.evaluate(() => localStorage.setItem('app.remember_me', 'true'));
  const remembered = await context.newPage();
  await remembered.goto('/');
  await remembered.waitForURL(address); // the last panel, by itself
  await expect(remembered.locator('.state-line')).toBeVisible();
});

test('when the password is changed elsewhere, the next ID token leads to the form, and the phone forgets', async ({ page, clouds }) => {
  await page.clock.install();
  await signIn(page);
  await choose(page, 'Home');
  await clouds.change({ accounts: { anna: { tokensValidFrom: Date.now() + 1000 } } });
  await clouds.forward(3600_000);
  await page.clock.fastForward(3600_000);
  await expect(form(page)).toBeVisible();
  await expect(page.getByText('User session expired. Please, log in again.')).toBeVisible();
  const left = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  expect(left).not.toContain('anna@example.com');
  expect(left).not.toContain(HOME);
});

test('each tab has its own home, and a logout ends both', async ({ page, context, clouds }) => {
  await signIn(page);
  await page.evaluate(() => localStorage.setItem('app.remember_me', 'true'));
  await choose(page, 'Cabin');
  const other = await context.newPage();
  await other.goto('/');
  await other.waitForURL('**/control'); // the last one opens again
  await switchTo(other, 'Harbour');

  await page.bringToFront();
  await page.goto('/alarms');
  await expect(page).toHaveURL(/Cabin-tyco-C4B1N0\/alarms$/);
  await page.getByRole('button', { name: 'Enable Siren' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Siren enabled')).toBeVisible();
  const sounding = Object.entries<{ sirenOn?: boolean }>((await clouds.state()).powermanage.panels).filter(([, { sirenOn }]) => sirenOn);
  expect(sounding.map(([serial]) => serial)).toEqual([CABIN]);

  await other.bringToFront();
  await other.getByRole('banner').getByRole('button', { name: 'menu' }).click();
  await other.getByRole('button', { name: 'Logout' }).click();
  await expect(form(other)).toBeVisible();
  await expect(form(page)).toBeVisible();
});

test('who signs in in a second tab takes the first one over, and stays', async ({ page, context }) => {
  await signIn(page);
  await choose(page, 'Home');
  const other = await context.newPage();
  await signIn(other, 'kari@example.com');
  await expect(form(page)).toBeVisible();
  await page.waitForTimeout(3000); // what the first tab still does would reach the second one by now
  await other.reload();
  await expect(other.getByRole('button', { name: 'Profile: Kari Lund' })).toBeVisible();
});

test('what was ordered in one home never speaks up in the next', async ({ page, clouds }) => {
  await signIn(page);
  await choose(page, 'Home');
  await clouds.change({ crow: { panels: { [HOME]: { users: { 1: { user_code: '0123' } } } } } });
  await clouds.fail({ service: 'crow', delay: 1500 });
  await arm(page);
  await switchTo(page, 'Cabin');
  await page.waitForTimeout(5000);
  await expect(page.getByRole('alertdialog')).toBeHidden();
  expect(await homeStates(clouds)).toEqual(['disarmed', 'disarmed']);
  await clouds.recover();

  // Nor does a hub's late refusal close the home that is being armed.
  await clouds.change({ crow: { panels: { [HOME]: { users: { 1: { user_code: '1234' } }, areas: { 0: { exit_delay: 60 } } } } } });
  await switchTo(page, 'Flat');
  await clouds.fail({ service: 'hub', status: 401, body: { message: 'User is not authorized' }, delay: 2000 });
  await arm(page);
  await switchTo(page, 'Home');
  await arm(page);
  const abort = page.getByRole('button', { name: 'Abort' });
  await expect(abort).toBeVisible();
  await page.waitForTimeout(5000);
  await abort.click();
  await expect(page.getByText('Arming aborted')).toBeVisible();
  expect(await homeStates(clouds)).toEqual(['disarmed', 'disarmed']);
});

test('sessions that run out are renewed, whatever people do', async ({ page, clouds }) => {
  await signIn(page);
  await choose(page, 'Cabin');
  await arm(page);
  const abort = page.getByRole('button', { name: 'Abort' });
  await expect(abort).toBeVisible();
  await clouds.change({ powermanage: { servers: { 'pm9.example.com': { sessions: null, userTokens: null } } } });
  await abort.click();
  await expect(page.getByText('Arming aborted')).toBeVisible();
  expect(await partitionsOf(clouds, CABIN)).not.toContain('AWAY');
});

test('a session that is renewed too late opens no other home than its own', async ({ page, clouds }) => {
  const [HARBOUR, SERVER] = ['A4B0A2', 'pm9.example.com'];
  await clouds.change({
    documents: { 'Systems/harbour': { serverUrl: SERVER, serverVersions: ['9.0'] } },
    powermanage: { panels: { [HARBOUR]: { host: SERVER } } },
  });
  await signIn(page);
  await choose(page, 'Cabin');
  await clouds.change({ powermanage: { servers: { [SERVER]: { sessions: null } } } });
  await clouds.fail({ service: 'powermanage', match: 'panel/login', delay: 4000, times: 1 });
  const isRenewed = page.waitForResponse(response => response.url().includes('panel/login') && response.request().postData()!.includes(CABIN));
  await pull(page);
  await switchTo(page, 'Harbour');
  await isRenewed;
  await arm(page);
  await expect.poll(() => partitionsOf(clouds, HARBOUR)).toContain('AWAY');
  expect(await partitionsOf(clouds, CABIN)).not.toContain('AWAY');
});

test('who arms and logs out at once leaves an armed home', async ({ page, clouds }) => {
  await signIn(page);
  await choose(page, 'Cabin');
  await clouds.change({ powermanage: { servers: { 'pm9.example.com': { sessions: null } } } });
  await clouds.fail({ service: 'powermanage', match: 'panel/login', delay: 1500, times: 1 });
  await arm(page);
  await page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
  await page.getByRole('button', { name: 'Logout' }).click();
  await expect(form(page)).toBeVisible();
  expect(await partitionsOf(clouds, CABIN)).toContain('AWAY');
});
