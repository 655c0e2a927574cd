import type { Browser, Page } from '@playwright/test';
import { expect, signIn, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const PHONE = { native: 'android', app: { name: 'Home', packageName: 'com.example.home', versionNumber: '3.0.0', versionCode: '7' } };

/** Each is a phone of its own, with its own push token. */
async function phone(browser: Browser, baseURL: string, more: object = {}): Promise<Page> {
  const context = await browser.newContext({ baseURL });
  await context.addInitScript(phone => (localStorage['simulated-phone'] ??= JSON.stringify(phone)), { ...PHONE, ...more });
  return context.newPage();
}

const records = async (clouds: Clouds) =>
  Object.entries((await clouds.state()).documents as Record<string, { email: string; tokens: string[]; panels: string[] }>)
    .filter(([path]) => path.startsWith('FCM_tokens/'))
    .map(([, record]) => record);
const tokensOf = async (clouds: Clouds) => Object.fromEntries((await records(clouds)).map(({ email, tokens }) => [email, tokens.length]));

test('alarms reach each phone of their owner, and none on which somebody else is signed in', async ({ browser, baseURL, clouds }) => {
  const [first, second] = await Promise.all([phone(browser, baseURL!), phone(browser, baseURL!)]);
  await signIn(first);
  await expect.poll(() => tokensOf(clouds)).toEqual({ 'anna@example.com': 1 });
  await signIn(second);
  await expect.poll(() => tokensOf(clouds)).toEqual({ 'anna@example.com': 2 });
  expect((await records(clouds))[0]!.panels).toHaveLength(7);

  expect(await clouds.push({ panel: HOME, group: 'alarm', info: 'Burglary at Home' })).toEqual({ 'anna@example.com': 2 });
  for (const page of [first, second]) await expect(page.getByText('Burglary at Home')).toBeVisible();
  expect(await clouds.push({ panel: 'ELSEWHERE', group: 'alarm', info: 'Not hers' })).toEqual({});

  // Without a connection the phone goes on being Anna's, until the next start of the app.
  await clouds.fail({ drop: true });
  await first.getByRole('button', { name: 'Logout' }).click();
  await first.waitForURL('**/login', { timeout: 30_000 });
  await clouds.recover();
  await first.reload();
  await expect.poll(() => clouds.push({ panel: HOME, group: 'alarm', info: 'Again' })).toEqual({ 'anna@example.com': 1 });

  await signIn(first, 'jonas@example.com');
  await expect.poll(() => clouds.push({ panel: HOME, group: 'alarm', info: 'For both' })).toEqual({ 'anna@example.com': 1, 'jonas@example.com': 1 });
  await Promise.all([first, second].map(page => page.context().close()));
});
