import { AxeBuilder } from '@axe-core/playwright';
import type { Page, Request } from '@playwright/test';
import { constants, privateDecrypt } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { PASSWORD, expect, signIn, test, type Clouds } from './journey.ts';

const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function fillForm(page: Page, email: string, password: string): Promise<void> {
  await field(page, 'E-mail').fill(email);
  await field(page, 'Password').fill(password);
  await button(page, 'Sign in').click();
}

/** The window in which Google or Apple asks who it is. */
async function choose(page: Page, provider: 'Google' | 'Apple', person: string): Promise<void> {
  const opened = page.waitForEvent('popup');
  await button(page, provider).click();
  await (await opened).getByRole('button', { name: person }).click();
}

const logOf = async (clouds: Clouds): Promise<string[]> =>
  Object.entries((await clouds.state()).documents).flatMap(([path, item]) => (path.startsWith('SystemLog/') ? [(item as { title: string }).title] : []));

const stored = (page: Page): Promise<Record<string, string>> => page.evaluate(() => ({ ...localStorage }));

const decrypted = (text: string): string => {
  const { rsa } = JSON.parse(readFileSync('settings.local.json', 'utf8'));
  return privateDecrypt({ key: rsa.privateKey, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(text, 'base64')).toString();
};

test.describe('in a Swedish browser', () => {
  test.use({ locale: 'sv-SE' });

  test('the first screen speaks Swedish, and from then on the language that was chosen', async ({ page }) => {
    await page.goto('/');
    await expect(button(page, 'Logga in')).toBeVisible();
    await button(page, 'Byt språk').click();
    await page.getByRole('radio', { name: 'Engelska' }).click();
    await expect(page.locator('ion-modal')).toHaveCount(0);
    await expect(button(page, 'Sign in')).toBeVisible();
    await page.reload();
    await expect(button(page, 'Sign in')).toBeVisible();
  });
});

test('an address in capitals signs in, and the log tells it once', async ({ page, clouds }) => {
  const { documents } = await clouds.state();
  const ofDeletedAccount = { ...documents['Authentications_v2/anna'], uid: '0', firstname: 'Nobody' };
  await clouds.change({ documents: { 'Authentications_v2/0': ofDeletedAccount } });
  await page.goto('/');
  await fillForm(page, 'ANNA@Example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
  await expect(button(page, 'Profile: Anna Berg')).toBeVisible();
  await expect.poll(() => logOf(clouds)).toContain('USER_LOGIN: PASSWORD');
  await page.waitForTimeout(500);
  expect((await logOf(clouds)).filter(title => title.startsWith('USER_LOGIN'))).toEqual(['USER_LOGIN: PASSWORD']);
});

test('the form says what is wrong: its fields, the password, or the connection', async ({ page, clouds }) => {
  await page.goto('/');
  await fillForm(page, 'anna@example', '');
  await expect(page.getByText('Please, enter a valid e-mail address and your password.')).toBeVisible();
  await expect(page.getByText('Email address is invalid!')).toBeVisible();
  await fillForm(page, 'anna@example.com', 'Wrong1234');
  await expect(page.getByText('Invalid e-mail or password!')).toBeVisible();
  await clouds.fail({ service: 'auth', status: 400, body: { error: { code: 400, message: 'TOO_MANY_ATTEMPTS_TRY_LATER' } }, times: 1 });
  await fillForm(page, 'anna@example.com', PASSWORD);
  await expect(page.getByText('temporarily disabled due to many failed login attempts')).toBeVisible();
  await clouds.fail({ drop: true });
  await fillForm(page, 'anna@example.com', PASSWORD);
  await expect(page.getByText('Failed to connect to the server, or no network connection. Try again later.')).toBeVisible();
  await clouds.recover();
  await fillForm(page, 'anna@example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
});

test('who wants to be remembered signs in without a tap, until the session is ended elsewhere', async ({ page, clouds }) => {
  await page.goto('/');
  await page.getByRole('checkbox', { name: 'Remember me' }).click();
  await fillForm(page, 'anna@example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
  await page.goto('/');
  await page.waitForURL('**/start-panel');
  await expect.poll(() => logOf(clouds)).toContain('USER_LOGIN: REMEMBER_ME(PASSWORD)');

  await clouds.change({ accounts: { anna: { tokensValidFrom: Date.now() + 1000 } } });
  await page.goto('/');
  await expect(button(page, 'Sign in')).toBeEnabled();
  await expect(page.locator('ion-spinner')).toHaveCount(0);
  await expect(page).toHaveURL(/\/login$/);
});

const LOST = [
  ['without a connection', { service: 'documents', status: 503 }],
  ['when the network stays silent', { service: 'auth', delay: 600_000 }],
] as const;
for (const [name, fault] of LOST) {
  test(`${name} the remembered user sees why, and is in as soon as there is one`, async ({ page, clouds }) => {
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('checkbox', { name: 'Remember me' }).click();
    await fillForm(page, 'anna@example.com', PASSWORD);
    await page.waitForURL('**/start-panel');
    await clouds.fail(fault);
    await page.goto('/');
    await expect(page.locator('ion-spinner')).toBeVisible();
    await page.clock.fastForward(10_000);
    await expect(page.getByText('Failed to connect to the server')).toBeVisible();
    await expect(button(page, 'Sign in')).toBeVisible();
    await clouds.recover();
    await page.clock.fastForward(60_000);
    await page.waitForURL('**/start-panel');
  });
}

test('nobody is signed in by itself while another address stands in the form', async ({ page, clouds }) => {
  await page.clock.install();
  await page.goto('/');
  await page.getByRole('checkbox', { name: 'Remember me' }).click();
  await fillForm(page, 'anna@example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
  await clouds.fail({ service: 'documents', status: 503 });
  await page.goto('/');
  await expect(page.getByText('Failed to connect to the server')).toBeVisible();
  await field(page, 'E-mail').fill('jonas@example.com');
  const isReachable = page.waitForResponse(response => response.url().includes('Listen') && response.ok());
  await clouds.recover();
  await page.clock.fastForward(60_000);
  await isReachable;
  await page.waitForTimeout(2000);
  await expect(page).toHaveURL(/\/login$/);
  await field(page, 'Password').fill(PASSWORD);
  await button(page, 'Sign in').click();
  await page.waitForURL('**/start-panel');
  await expect(page.getByText('Jonas Berg')).toBeVisible();
});

test('a new account: unequal passwords, the policy, and the same address again', async ({ page, clouds }) => {
  const register = async (email: string, again = PASSWORD) => {
    await expect(page.locator('sh-login')).toHaveCount(0); // the page before has fields of the same names
    await field(page, 'E-mail').fill(email);
    await field(page, 'Password').fill(PASSWORD);
    await field(page, 'Confirm password').fill(again);
    await field(page, 'First name').fill('Nora');
    await field(page, 'Last name').fill('Dahl Lie');
  };
  await page.goto('/');
  await button(page, 'Sign up').click();
  await register('Nora@example.com', 'Demo12345');
  await expect(button(page, 'Sign up')).toBeDisabled();
  await button(page, 'Privacy policy').click();
  await expect(page.getByRole('heading', { name: '12. Questions and changes' })).toBeVisible();
  await button(page, 'Back').click();
  await page.getByRole('checkbox').click();
  await button(page, 'Sign up').click();
  await expect(page.getByText("Passwords doesn't match", { exact: true }).last()).toBeVisible();
  await field(page, 'Confirm password').fill(PASSWORD);
  await button(page, 'Sign up').dblclick();
  await expect(page.getByText('The user has been successfully registered.')).toBeVisible();
  await page.waitForURL('**/login');
  expect(await logOf(clouds)).toEqual(['USER_REGIST: PASSWORD']);
  const { accounts, documents } = await clouds.state();
  const { localId } = Object.values(accounts as Record<string, { localId: string; email: string }>).find(({ email }) => email === 'nora@example.com')!;
  const { firebasePassword, ...record } = documents[`Authentications_v2/${localId}`];
  expect(decrypted(firebasePassword)).toBe(PASSWORD);
  expect(record).toEqual({
    uid: localId,
    active: true,
    email: 'nora@example.com',
    provider: ['password'],
    firstname: 'Nora',
    lastname: 'Dahl Lie',
    crowPassword: '',
    tycoPassword: '',
    ajaxPassword: '',
  });

  await button(page, 'Sign up').click();
  await register('nora@example.com');
  await page.getByRole('checkbox').click();
  await button(page, 'Sign up').click();
  await expect(page.getByText('nora@example.com is already registered with this e-mail address.')).toBeVisible();
  await expect(field(page, 'Last name')).toHaveValue('Dahl Lie');
});

test('a forgotten password is replaced through the mail, and the account keeps the new one', async ({ page, clouds, context }) => {
  await page.goto('/');
  await button(page, 'Forgot password').click();
  await page.getByPlaceholder('E-mail').fill(' Jonas@Example.com ');
  await button(page, 'Send').click();
  await expect(page.getByText("Email sent. If you don't see the email, check your spam folder.")).toBeVisible();
  const [mail] = await clouds.outbox();
  const mailPage = await context.newPage();
  await mailPage.goto(mail.link);
  await mailPage.getByLabel('New password').fill('Changed567');
  await mailPage.getByLabel('Repeat the password').fill('Changed567');
  await mailPage.getByRole('button', { name: 'Save' }).click();
  await expect(mailPage.getByText('Your password is changed')).toBeVisible();

  await fillForm(page, 'jonas@example.com', 'Changed567');
  await page.waitForURL('**/start-panel');
  const { documents } = await clouds.state();
  const record = documents['Authentications_v2/jonas'];
  expect(decrypted(record.firebasePassword)).toBe('Changed567');
  expect(record).toMatchObject({ provider: ['password'], firstname: 'Jonas' });
});

test('Google: the first sign-in makes the account, later ones keep what it holds', async ({ page, clouds }) => {
  await page.goto('/');
  const opened = page.waitForEvent('popup');
  await button(page, 'Google').click();
  const chooser = await opened;
  await chooser.getByLabel('E-mail').fill('nora@example.com');
  await chooser.getByLabel('Name').fill('Nora Dahl Lie');
  await chooser.getByRole('button', { name: 'Continue' }).click();
  await page.waitForURL('**/start-panel');
  await expect.poll(() => logOf(clouds)).toContain('USER_REGIST: GOOGLE.COM');
  const recordOfNora = async () =>
    Object.entries((await clouds.state()).documents as Record<string, { email?: string }>).find(
      ([path, { email }]) => path.startsWith('Authentications_v2/') && email === 'nora@example.com',
    )!;
  const [path, record] = await recordOfNora();
  expect(record).toMatchObject({ firstname: 'Nora', lastname: 'Dahl Lie', provider: ['google.com'], active: true });

  await clouds.change({ documents: { [path]: { crowPassword: 'kept' } } });
  await page.evaluate(() => localStorage.removeItem('app.remember_me'));
  await page.goto('/');
  await choose(page, 'Google', 'Jonas Berg');
  await page.waitForURL('**/start-panel');
  await page.evaluate(() => localStorage.removeItem('app.remember_me'));
  await page.goto('/');
  const again = page.waitForEvent('popup');
  await button(page, 'Google').click();
  await (await again).getByLabel('E-mail').fill('nora@example.com');
  await (await again).getByRole('button', { name: 'Continue' }).click();
  await page.waitForURL('**/start-panel');
  expect(await recordOfNora()).toEqual([path, { ...record, crowPassword: 'kept' }]);
});

test('Google turns away an address that has a password only, and leaves that password alone', async ({ page, clouds }) => {
  await page.goto('/');
  await choose(page, 'Google', 'Kari Lund');
  const refusal = page.getByRole('alertdialog');
  await expect(refusal).toContainText('kari@example.com is already registered with a different provider.');
  await refusal.getByRole('button').click();
  await expect(page).toHaveURL(/\/login$/);
  expect((await clouds.state()).accounts.kari).toMatchObject({ password: PASSWORD, providers: [] });
  await page.goto('/start-panel');
  await expect(page).toHaveURL(/\/login$/);
  await fillForm(page, 'kari@example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
});

test('Apple, on an iPhone: the name of the first sign-in goes into the account', async ({ page, clouds }) => {
  await page.addInitScript(() => localStorage.setItem('simulated-phone', JSON.stringify({ native: 'ios' })));
  await page.goto('/');
  await button(page, 'Apple').dblclick(); // asks once
  const opened = page.waitForEvent('popup');
  await page.getByRole('alertdialog').getByRole('button').click();
  const chooser = await opened;
  await chooser.getByLabel('E-mail', { exact: true }).fill('nora@example.com');
  await chooser.getByLabel('Name').fill('Nora Lie');
  await chooser.getByRole('button', { name: 'Continue' }).click();
  await page.waitForURL('**/start-panel');
  const { documents } = await clouds.state();
  expect(Object.values(documents)).toContainEqual(
    expect.objectContaining({ email: 'nora@example.com', firstname: 'Nora', lastname: 'Lie', provider: ['apple.com'] }),
  );
});

test('another person on the same phone finds nothing of the one before', async ({ page }) => {
  await signIn(page);
  await page.getByRole('button', { name: 'Home' }).click();
  await page.waitForURL('**/control');
  await page.evaluate(() =>
    Object.assign(localStorage, { 'app.remember_me': 'true', 'app.ajaxToken': '"anna\'s"', 'app.fcm_token': '"phone"', 'app.voiceFeedback': 'true' }),
  );
  // The backend has another person's session than the phone's store: Anna's home must not open by itself.
  await page.evaluate(() => localStorage.setItem('app.user', localStorage.getItem('app.user')!.replace('"uid":"anna"', '"uid":"somebody"')));
  await page.goto('/');
  await fillForm(page, 'kari@example.com', PASSWORD);
  await page.waitForURL('**/start-panel');
  const left = await stored(page);
  expect(left).toMatchObject({ 'app.remember_me': 'true' });
  expect(left['app.fcm_token'] ?? '""').toBe('""');
  expect(Object.keys(left).filter(key => ['app.macAndName', 'app.ajaxToken', 'app.voiceFeedback', 'app.sessionToken'].includes(key))).toEqual([]);
  expect(JSON.stringify(left)).not.toContain('anna');
});

test('at most 205 kB of compressed script, in five files, stand before the form', async ({ page }) => {
  // What the page puts off until after the form would come before it on a busy machine.
  await page.addInitScript(() => {
    const { setTimeout } = globalThis;
    const patient = (run: () => void, delay = 0) => setTimeout(run, delay < 500 ? delay : 60_000);
    globalThis.setTimeout = patient as typeof setTimeout;
    globalThis.requestIdleCallback = run => setTimeout(run, 60_000);
  });
  const scripts: Request[] = [];
  page.on('requestfinished', request => void (request.resourceType() === 'script' && scripts.push(request)));
  await page.goto('/', { waitUntil: 'commit' });
  await field(page, 'E-mail').fill('anna@example.com');
  const sizes = await Promise.all([...scripts].map(request => request.sizes()));
  expect(sizes.reduce((sum, { responseBodySize }) => sum + responseBodySize, 0)).toBeLessThan(205_000);
  expect(scripts.length).toBeLessThanOrEqual(5);
});

for (const theme of ['light', 'dark']) {
  test(`the pages before the sign-in can be used by everybody: ${theme}`, async ({ page }) => {
    await page.addInitScript(isDark => localStorage.setItem('app.darkTheme', String(isDark)), theme === 'dark');
    for (const path of ['/login', '/registration', '/terms-and-conditions']) {
      await page.goto(path);
      await expect(page.locator('ion-button').first()).toBeVisible();
      const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
      expect(violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)])).toEqual([]);
    }
  });
}
