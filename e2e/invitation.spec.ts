import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { PASSWORD, expect, signIn, test, type Clouds } from './journey.ts';

const KARI = 'kari@example.com';
const WELCOME = 'The user has successfully added to the system';

const button = (page: Page, name: string) =>
  page
    .locator('ion-button')
    .filter({ hasText: new RegExp(`^\\s*${name}\\s*$`), visible: true })
    .last();
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true }).and(page.locator('input')).last();
const systemOf = async (clouds: Clouds, id: string) => (await clouds.state()).documents[`Systems/${id}`];
const memberOf = async (clouds: Clouds, id: string, email = KARI) => (await systemOf(clouds, id)).users.find((user: { email: string }) => user.email === email);

async function enter(page: Page, who = KARI): Promise<void> {
  await signIn(page, who);
  await page.goto('/add-panel/invitation');
}

async function typePin(page: Page, pin: string): Promise<void> {
  await field(page, 'PIN code').fill(pin);
  await button(page, 'Next').click();
}

async function name(page: Page, panelName: string): Promise<void> {
  await field(page, 'Panel name').fill(panelName);
  await button(page, 'Next').click();
}

/** Kari has no account on the panel's server yet. */
async function registerAtServer(page: Page, clouds: Clouds): Promise<void> {
  await button(page, 'Register').click();
  await expect(field(page, 'Access code')).toBeVisible();
  await field(page, 'Access code').fill((await clouds.outbox()).at(-1).code);
  await field(page, 'New password').fill(PASSWORD);
  await field(page, 'Confirm new password').fill(PASSWORD);
  await button(page, 'Next').click();
  await field(page, 'Tyco/Visonic password').fill(PASSWORD);
  await button(page, 'Next').click();
}

test('an invited person joins with the PIN and opens the system; the PIN works once', async ({ page, clouds }) => {
  await signIn(page, KARI);
  await page.getByRole('button', { name: 'Add new panel' }).click();
  await page.getByRole('button', { name: 'Add panel with QR/Pin code' }).click();
  await typePin(page, '999999');
  await expect(page.getByText('The PIN is incorrect and/or the token is expired!')).toBeVisible();
  await typePin(page, '100002');
  await registerAtServer(page, clouds);
  await name(page, 'Berg cabin');
  await expect(page.getByText(WELCOME)).toContainText('Your user code is: 2345');
  await page.getByRole('button', { name: 'Berg cabin' }).click();
  await page.waitForURL('**/control');
  expect((await systemOf(clouds, 'cabin')).activeUsers).toEqual(['anna@example.com', KARI]);

  await page.goto('/add-panel/invitation');
  await typePin(page, '100002');
  await expect(page.getByText('The user has been already added to the system')).toBeVisible();
});

test('a QR code joins a Crow system, also when the panel is in the Crow account already', async ({ page, clouds }) => {
  await enter(page);
  const scan = async (text: string) => {
    await button(page, 'Scan QR code').click();
    await page.getByPlaceholder('Text of the QR code').waitFor();
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  await scan('something else');
  await expect(page.getByText('The QR code is incorrect and/or the token is expired!')).toBeVisible();
  await scan('invitation-home');
  await name(page, 'Berg home');
  await expect(page.getByText(WELCOME)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Berg home' })).toBeVisible();

  await page.goto('/add-panel/invitation');
  const { users } = await systemOf(clouds, 'home');
  const own = users.findIndex((user: { email: string }) => user.email === KARI);
  const { panel_users } = (await clouds.state()).crow;
  const [binding] = Object.entries<{ account: string }>(panel_users).find(([, { account }]) => account === KARI)!;
  await clouds.change({
    documents: { 'Systems/home': { users: { [own]: { emailStatus: 'Pending' } } } },
    crow: { panel_users: { [binding]: { user_code: '0000' } } }, // of the time before the person was removed
  });
  await scan('invitation-home');
  await name(page, 'Our home');
  await expect(page.getByText(WELCOME)).toBeVisible();
  await page.getByRole('button', { name: 'Our home' }).click();
  await expect(page.locator('.state-line')).toContainText('Disarmed');
});

test('a guest gets into a hub through its owner, whose secrets stay out of sight', async ({ page, clouds }) => {
  const ownPassword = 'Guest5678';
  await enter(page);
  await typePin(page, '100003');
  await field(page, 'Ajax password').fill(ownPassword);
  await field(page, 'Confirm Ajax password').fill(ownPassword);
  await field(page, 'Phone number').fill('+4790000001');
  await field(page, 'Confirm phone number').fill('+4790000001');
  await button(page, 'Register').click();
  await expect(field(page, 'Code from the SMS')).toBeVisible();
  const [message, mail] = (await clouds.outbox()).slice(-2);
  await field(page, 'Code from the SMS').fill(message.code);
  await field(page, 'Code from the e-mail').fill(mail.code);
  await button(page, 'Next').click();
  await field(page, 'Ajax password').fill(ownPassword);
  await button(page, 'Sign in').click();

  await expect(page.getByText('Please enter hub name.')).toBeVisible();
  await field(page, 'Name').fill('Storgata');
  await button(page, 'Add hub').click();
  await expect(page.getByText(WELCOME)).toBeVisible();
  const { hub, documents } = await clouds.state();
  const owner = documents['Authentications_v2/anna'];
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }));
  for (const secret of [owner.ajaxPassword, owner.firebasePassword, owner.crowPassword]) expect(stored).not.toContain(secret);
  for (const [token, { userId }] of Object.entries<{ userId: string }>(hub.sessions)) if (userId === 'anna') expect(stored).not.toContain(token);
  expect(Object.keys(hub.hubs['00F1A701'].users)).toContain((await memberOf(clouds, 'flat')).ajaxUID);
  await page.getByRole('button', { name: 'Storgata' }).click();
  await page.waitForURL('**/control');
});

test('the owner registers a hub with the key that is printed on it', async ({ page, clouds }) => {
  await enter(page, 'jonas@example.com');
  await typePin(page, '100004');
  await field(page, 'Name').fill('Studio');
  await field(page, 'Registration key').fill('11111-11111-11111-11111');
  await button(page, 'Add hub').click();
  await expect(page.getByText('Registration key is wrong')).toBeVisible();
  expect((await clouds.requests('hub')).filter(({ method, path }) => method === 'POST' && path.endsWith('/hubs'))).toEqual([]);
  await field(page, 'Registration key').fill('00f1a-70213-57924-68013');
  await button(page, 'Add hub').click();
  await expect(page.getByText(WELCOME)).toBeVisible();

  // It has no rooms yet.
  await page.getByRole('button', { name: 'Studio' }).click();
  await page.getByRole('button', { name: 'Add room' }).click();
  await field(page, 'Room name').fill('Darkroom');
  await button(page, 'Save').click();
  await expect(page.locator('.area-chips').getByRole('button', { name: 'Darkroom' })).toBeVisible();
});

test('whoever is added meanwhile stays, and a join that broke off at the end goes on with the same PIN', async ({ page, clouds }) => {
  await enter(page);
  await typePin(page, '100002');
  await registerAtServer(page, clouds);
  await expect(field(page, 'Panel name')).toBeVisible();
  await clouds.change({ documents: { 'Systems/cabin': { users: { 2: { email: 'nora@example.com', owner: false, userSlot: 2, userCode: '7777' } } } } });
  await clouds.fail({ service: 'documents', match: ':commit', drop: true });
  await name(page, 'Berg cabin');
  await expect(page.getByText('Failed to connect to the server')).toBeVisible({ timeout: 20_000 });
  await clouds.recover();
  expect(await memberOf(clouds, 'cabin')).toMatchObject({ emailStatus: 'Pending' });

  await button(page, 'Next').click();
  await name(page, 'Berg cabin');
  await expect(page.getByText(WELCOME)).toBeVisible();
  expect(await memberOf(clouds, 'cabin')).toMatchObject({ emailStatus: 'Active', panelName: 'Berg cabin', userSlot: 1 });
  expect(await memberOf(clouds, 'cabin', 'nora@example.com')).toMatchObject({ emailStatus: 'Pending', userSlot: 2 });
});

for (const theme of ['light', 'dark']) {
  test(`the way into a system can be used by everybody: ${theme}`, async ({ page }) => {
    const check = async () => {
      const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
      expect.soft(violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])).toEqual([]);
    };
    await page.goto('/');
    await page.evaluate(dark => Object.assign(localStorage, { 'app.darkTheme': dark }), String(theme === 'dark'));
    await enter(page, 'jonas@example.com');
    await expect(field(page, 'PIN code')).toBeVisible();
    await check();
    await typePin(page, '100004');
    await expect(field(page, 'Registration key')).toBeVisible();
    await check();
  });
}
