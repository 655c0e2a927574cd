import type { Locator, Page } from '@playwright/test';
import { choose, expect, loseAnswer, loseAnswers, openPage, test, type Clouds } from './journey.ts';

const FLAT = '00F1A701';
const MENU = 'options/system-settings/ajax-hub-settings';

const hubOf = async (clouds: Clouds) => (await clouds.state()).hub.hubs[FLAT];
const changeHub = (clouds: Clouds, patch: object) => clouds.change({ hub: { hubs: { [FLAT]: patch } } });
const row = (page: Page, name: string): Locator => page.locator('ion-router-outlet ion-item').filter({ hasText: name });
/** The uppermost one. */
const modal = (page: Page): Locator => page.locator('ion-modal:not(.overlay-hidden)').last();
const goTo = (page: Page, path: string) => page.goto(page.url().replace(/(\/main\/[^/]+).*/, `$1/${path}`));

test('a keypad of a panel gets another name; a wrong code keeps the form', async ({ page }) => {
  await openPage(page, 'Home', 'Keypads');
  await row(page, 'Hall keypad').click();
  await modal(page).getByLabel('Keypad name').fill('Keypad upstairs');
  await modal(page).getByLabel('User code').fill('9999');
  await modal(page).getByRole('button', { name: 'Done' }).click();
  await expect(page.getByText('User code is wrong')).toBeVisible();
  await expect(modal(page).getByLabel('Keypad name')).toHaveValue('Keypad upstairs');
  await modal(page).getByLabel('User code').fill('1234');
  await modal(page).getByRole('button', { name: 'Done' }).click();
  await expect(row(page, 'Keypad upstairs')).toContainText('Ready');
});

/** Fills the form for a new tag, and begins to add it. */
async function addTag(page: Page): Promise<void> {
  await openPage(page, 'Flat', 'Keypads');
  await row(page, 'Add card/tag').click();
  await modal(page).getByRole('button', { name: 'Tag' }).click();
  await modal(page).getByRole('button', { name: 'Black' }).click();
  await modal(page).getByLabel('Name').fill('Spare');
  await modal(page).locator('ion-select').click();
  await page.getByRole('radio', { name: 'Jonas' }).click();
  await page.clock.install();
  await next(page);
}
const next = (page: Page) => modal(page).getByRole('button', { name: 'Next' }).click();
/** The app asks every two seconds how far the person at the keypad is. */
const after = (page: Page, what: Locator, step = 2000) =>
  expect(async () => {
    await page.clock.runFor(step);
    await expect(what).toBeVisible({ timeout: 500 });
  }).toPass();
/** It closes by itself after two seconds. So the page's time stands still, but for steps that can't jump over it. */
async function lastWord(page: Page, text: string): Promise<void> {
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000)); // a busy machine needs a while to get there
  await after(page, page.getByText(text), 500);
}

test('nobody comes to the keypad to add a tag: then the hub’s keypads are for arming again', async ({ page, clouds }) => {
  const isWaiting = async () => !!(await hubOf(clouds)).cardOperation;
  await changeHub(clouds, { cardWaitsAt: 'SELECT_KEYPAD' });
  await addTag(page);
  const wakeKeypad = page.getByText('Activate any keypad with Tag reading enabled.');
  await after(page, wakeKeypad);
  expect(await isWaiting()).toBe(true);
  await page.clock.runFor(61_000);
  await expect(page.getByText('Operation time expired. Try again.')).toBeVisible();
  await expect.poll(isWaiting).toBe(false);
  await next(page);
  await after(page, wakeKeypad);
  await page.evaluate(() => void setTimeout(() => document.dispatchEvent(new Event('backbutton'))));
  await expect.poll(isWaiting).toBe(false);
  await expect(modal(page).getByLabel('Name')).toHaveValue('Spare');
});

test('a full tag is reset first; then it is added, also when the last answer was lost', async ({ page, clouds }) => {
  test.slow();
  await changeHub(clouds, { cardIsFull: true, cardWaitsAt: 'SELECT_KEYPAD' });
  await addTag(page);
  await after(page, page.getByText('Then press Disarm'));
  await page.clock.runFor(30_000);
  await changeHub(clouds, { cardWaitsAt: 'PUT_CARD_TO_KEYPAD' });
  await after(page, page.getByText('Bring the tag to keypad'));
  await expect(page.getByRole('timer')).toHaveText(/^(60|5\d)s left/);
  await changeHub(clouds, { cardWaitsAt: null });
  await after(page, page.getByText('The pass/tag is full.'));
  await page.getByRole('button', { name: 'Yes' }).click();
  await lastWord(page, 'You can try adding it now.');
  await expect(modal(page).locator('.title')).toHaveText('Reset');
  await page.clock.runFor(2000);
  await page.clock.resume();

  await page.route('**/status?token=*', async route => {
    const response = await route.fetch();
    return (await response.json()).status === 'SUCCESS' ? route.abort() : route.fulfill({ response });
  });
  await next(page);
  await after(page, row(page, 'Spare'));
  await expect(row(page, 'Spare')).toContainText('Jonas');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  const cards = Object.values<{ name: string }>((await hubOf(clouds)).cards);
  expect(cards.filter(({ name }) => name === 'Spare')).toMatchObject([{ color: 'BLACK', cardType: 'TAG', userBinding: { userId: 'jonas' } }]);

  // Who has read that it is removed closes that at once.
  await row(page, 'Spare').click();
  await modal(page).getByRole('button', { name: 'Settings' }).click();
  await modal(page).getByRole('button', { name: 'Unpair device' }).click();
  await lastWord(page, 'Tag removed successfully');
  await modal(page).getByRole('button', { name: 'Close' }).dispatchEvent('click');
  await expect(async () => {
    await page.clock.runFor(500);
    await expect(page.locator('ion-modal')).toHaveCount(0, { timeout: 200 });
  }).toPass();
  await page.clock.resume();
  await expect(row(page, 'Spare')).toHaveCount(0);
});

test('what the screen says of a card holds at the door', async ({ page, clouds }) => {
  const GUESTS = 'CA4D0003';
  const card = async (id: string) => (await hubOf(clouds)).cards[id];
  await changeHub(clouds, { cards: { [GUESTS]: { chip: 'M4' } } });
  await openPage(page, 'Flat', 'Keypads');

  await row(page, "Anna's card").click();
  await modal(page).getByRole('button', { name: 'Settings' }).click();
  const active = modal(page).getByRole('switch', { name: 'Active' });
  await clouds.fail({ service: 'hub', match: '/command', status: 409, body: { message: 'RECEIVER_OFFLINE' }, times: 1 });
  await active.click();
  await expect(page.getByText('Hub is offline')).toBeVisible();
  await expect(active).toBeChecked();
  // The second time the hub takes it, but not the record that tells of it.
  await clouds.fail({ service: 'hub', match: 'PUT', status: 403, body: { message: 'Forbidden' }, times: 1 });
  await active.click();
  await expect(page.getByText("You don't have a permission")).toBeVisible();
  await expect(active).not.toBeChecked();
  expect(await card('CA4D0001')).toMatchObject({ enabled: false });
  await modal(page).getByRole('button', { name: 'Close' }).click();
  await modal(page).getByRole('button', { name: 'Close' }).click();
  await expect(row(page, "Anna's card")).toContainText('Inactive');

  await row(page, 'Guests').click();
  await modal(page).getByRole('button', { name: 'Settings' }).click();
  const choice = (name: string) => modal(page).locator('ion-select', { hasText: name });
  await choice('User').click();
  await page.getByRole('radio', { name: 'Jonas' }).click();
  const ofUser = { userBindingType: 'EXISTING_USER', userId: 'jonas', generalPermissions: null, groupsPermissions: null };
  await expect.poll(() => card(GUESTS)).toMatchObject({ chip: 'M4', userBinding: ofUser });
  await expect(page.locator('ion-action-sheet')).toHaveCount(0); // no tap counts while it closes
  await choice('User').click();
  const lost = await loseAnswers(page, 'PUT … GUEST_USER');
  await page.getByRole('radio', { name: 'Guest' }).click();
  await expect(choice('Group permissions')).toBeVisible();
  expect(lost).toHaveLength(1);
  await choice('Group permissions').click();
  await page.getByRole('checkbox', { name: 'Terrace' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  const groupsPermissions = [
    { groupId: '00000001', groupPermissions: ['ARM', 'DISARM'] },
    { groupId: '00000002', groupPermissions: [] },
  ];
  const ofGuest = { userBindingType: 'GUEST_USER', generalPermissions: ['ARM_DISARM', 'NIGHT_MODE'], groupsPermissions };
  await expect.poll(() => card(GUESTS)).toMatchObject({ chip: 'M4', userBinding: ofGuest });
});

test('a lost tag is removed without it; a keypad is added', async ({ page, clouds }) => {
  await clouds.change({ hub: { settings: { searchSeconds: 1 }, newDevices: { '4B1D77': { deviceType: 'Keypad', color: 'BLACK' } } } });
  await openPage(page, 'Flat', 'Keypads');
  await row(page, "Jonas's tag").click();
  await modal(page).getByRole('button', { name: 'Settings' }).click();
  await modal(page).getByRole('button', { name: 'Unpair device' }).click();
  await page.getByRole('button', { name: 'Delete without TAG' }).click();
  await page.route('**/command', loseAnswer, { times: 1 });
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Access card/tag removed')).toBeVisible();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(row(page, "Jonas's tag")).toHaveCount(0);
  expect(Object.keys((await hubOf(clouds)).cards)).toEqual(['CA4D0001', 'CA4D0003']);

  await row(page, 'Add keypad').click();
  await modal(page).getByLabel('Name', { exact: true }).fill('Keypad upstairs');
  await modal(page).getByLabel('Device ID').fill('4B1D77');
  await modal(page).locator('ion-footer').getByRole('button').last().click();
  await expect(row(page, 'Keypad upstairs')).toBeVisible();
});

test('codes for neighbours: added, changed by two phones, never shown', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Options');
  await row(page, 'System settings').click();
  await page.getByRole('button', { name: 'Ajax hub settings' }).click();
  await row(page, 'Keypad access codes').click();
  await page.getByRole('button', { name: 'Add code' }).click();
  const type = async (code: string) => {
    await modal(page).getByLabel('Access code', { exact: true }).fill(code);
    await modal(page).getByLabel('Access code confirm').fill(code);
    await modal(page).getByRole('button', { name: 'Add', exact: true }).click();
  };
  await modal(page).getByLabel('Name').fill('Kari');
  await type('4711');
  await expect(page.getByText('This code is already in use.')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.route('**/accessCodes', route => (route.request().method() === 'POST' ? loseAnswer(route) : route.continue()));
  await type('480211');
  await expect(row(page, 'Kari')).toContainText('ID 303');
  await expect(row(page, 'Kari')).toContainText('Active');

  await row(page, 'Neighbour').click();
  await modal(page).getByText('Duress code', { exact: true }).click();
  const dialog = page.locator('ion-alert');
  await dialog.getByPlaceholder('Duress code', { exact: true }).fill('4999');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText("Codes doesn't match")).toBeVisible();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await changeHub(clouds, { accessCodes: { C0DE0302: { name: 'Mrs Moe' } } });
  await modal(page).getByRole('switch', { name: 'Night mode' }).click();
  const ofNeighbour = { name: 'Mrs Moe', armingPermissions: [], duressPassword: '8025' };
  await expect.poll(async () => (await hubOf(clouds)).accessCodes.C0DE0302).toMatchObject(ofNeighbour);
  await modal(page).getByRole('button', { name: 'Delete code' }).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(row(page, 'Mrs Moe')).toHaveCount(0);
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/480211|4711|4999/);
});

test('a hub gets another name: in the list of systems it is everybody’s own', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Options');
  await row(page, 'System settings').click();
  await page.getByRole('button', { name: 'Ajax hub settings' }).click();
  await page.getByLabel('Hub name').fill('City flat');
  await page.getByLabel('Hub name').blur();
  const names = async () => {
    const { documents, hub } = await clouds.state();
    const users: Record<string, string>[] = documents['Systems/flat'].users;
    return { hub: hub.hubs[FLAT].record.name, ...Object.fromEntries(users.map(({ email, panelName }) => [email, panelName])) };
  };
  await expect.poll(names).toMatchObject({ hub: 'City flat', 'anna@example.com': 'City flat', 'jonas@example.com': 'Flat' });
  await changeHub(clouds, { groups: { '00000001': { state: 'ARMED' } } });
  await page.getByLabel('Hub name').fill('Nest');
  await page.getByLabel('Hub name').blur();
  await expect(page.getByText('Cannot perform this operation.')).toBeVisible();
  await expect(page.getByLabel('Hub name')).toHaveValue('City flat');
});

test('who is only a user comes to people and groups of a hub, but to no codes and installers', async ({ page }) => {
  await openPage(page, 'Flat', 'Options', 'jonas@example.com');
  await goTo(page, MENU);
  await expect(row(page, 'Groups').getByRole('button')).toBeEnabled();
  for (const entry of ['Installers', 'Keypad access codes']) await expect(row(page, entry).getByRole('button')).toBeDisabled();
  for (const path of [`${MENU}/access-codes`, 'users?pro=true']) {
    await goTo(page, path);
    await expect(page).toHaveURL(/\/control$/);
  }
});

test('a hub without a keypad for cards is not asked for cards', async ({ page, clouds }) => {
  const readings = async () => (await clouds.requests('hub')).filter(({ path }) => path.includes('accessControl')).length;
  await openPage(page, 'Flat', 'Keypads');
  await expect(row(page, 'Guests')).toBeVisible();
  const before = await readings();
  expect(before).toBeGreaterThan(0);
  const { devices } = await hubOf(clouds);
  const id = Object.keys(devices).find(id => devices[id].deviceType === 'KeypadPlus')!;
  await changeHub(clouds, { devices: { [id]: { deviceType: 'Keypad' } } });
  await page.reload();
  await expect(row(page, 'Keypad by the door')).toBeVisible();
  await choose(page, 'Events');
  expect(await readings()).toBe(before);
});
