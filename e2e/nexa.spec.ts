// The Nexa bridge of "Home", which nobody has connected yet, and that of "Flat".
import type { Page } from '@playwright/test';
import { choose, expect, openPage, pull, signIn, test, toast, type Clouds } from './journey.ts';

const EMAIL = 'anna@nexa.example.com';
const tile = (page: Page, name: string) => page.locator('app-nexa .tile', { hasText: name });
const modal = (page: Page) => page.locator('ion-modal.show-modal').last();
const room = (page: Page, name: string) => page.locator('app-nexa').getByRole('button', { name, exact: true });
const dialog = (page: Page) => page.locator('ion-alert', { hasText: 'Nexa authentication' });

async function connect(page: Page, password = 'Demo1234'): Promise<void> {
  await expect(dialog(page).getByLabel('Nexa e-mail')).toBeFocused();
  await dialog(page).getByLabel('Nexa e-mail').fill(EMAIL);
  await dialog(page).getByLabel('Nexa password').fill(password);
  await dialog(page).getByRole('button', { name: 'Next' }).click();
}
async function openHome(page: Page): Promise<void> {
  await openPage(page, 'Home', 'NEXA');
  await connect(page);
  await expect(tile(page, 'Floor lamp')).toBeVisible();
}
async function menu(page: Page, entry: string): Promise<void> {
  await page.locator('app-nexa').getByRole('button', { name: 'Options' }).click();
  await page.locator('ion-action-sheet').getByRole('button', { name: entry }).click();
  await expect(modal(page)).toBeVisible();
}
const close = (page: Page) => modal(page).getByRole('button', { name: 'Close' }).click();

const bridge = async (clouds: Clouds, id = 'NX-20417') => (await clouds.state()).nexa.bridges[id];
const changeBridge = (clouds: Clouds, patch: object, id = 'NX-20417') => clouds.change({ nexa: { bridges: { [id]: patch } } });
const report = (clouds: Clouds, node: number, capability: string, value: unknown) =>
  changeBridge(clouds, { nodes: { [node]: { lastEvents: { [capability]: { value } } } } });
const calls = async (clouds: Clouds, part: string) => (await clouds.requests('nexa')).filter(({ method, path }) => `${method} ${path}`.includes(part));
const nexaOf = async (clouds: Clouds) => (await clouds.state()).documents['Systems/home'].nexa;

test.describe.configure({ timeout: 120_000 }); // they go through many steps

test('a home gets its account, and its owner takes it away again', async ({ page, context, clouds }) => {
  await openPage(page, 'Home', 'NEXA');
  await connect(page, 'wrong');
  await toast(page, 'Wrong credentials');
  await expect(dialog(page).getByLabel('Nexa e-mail')).toHaveValue('');
  expect(await nexaOf(clouds)).toBeFalsy();
  await connect(page);
  await expect(page.getByRole('button', { name: 'Home (NX-20417)' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Living room', pressed: true })).toBeVisible();
  const { email, password } = await nexaOf(clouds);
  expect(email).toBe(EMAIL);
  expect(password).toMatch(/^[\w+/=]{100,}$/);
  const stored = JSON.stringify(await context.storageState());
  expect(stored).not.toContain(btoa(`${EMAIL}:Demo1234`));
  expect(JSON.stringify(await clouds.requests('nexa'))).not.toContain('Demo1234');
  await page.reload();
  await expect(tile(page, 'Floor lamp')).toBeVisible();
  await expect(dialog(page)).toHaveCount(0);

  await menu(page, 'Nexa User');
  await clouds.fail({ service: 'documents', drop: true });
  await modal(page).getByRole('button', { name: 'Remove account' }).click();
  await toast(page, 'Failed to connect to the server', 30_000);
  await clouds.recover();
  expect((await nexaOf(clouds)).email).toBe(EMAIL);
  await modal(page).getByRole('button', { name: 'Remove account' }).click();
  await modal(page).getByRole('button', { name: 'Add Nexa account' }).click();
  await expect(dialog(page)).toBeVisible();
  expect(await nexaOf(clouds)).toBeNull();
  await dialog(page).getByRole('button', { name: 'Cancel' }).click();
  await expect(page.locator('app-nexa').getByRole('button', { name: 'Add Nexa account' })).toBeVisible();
  await expect(page.locator('app-nexa .tile')).toHaveCount(0);
});

test('cards follow the home, on every phone, also after a gap', async ({ page, browser, baseURL, clouds }) => {
  await openHome(page);
  const other = await (await browser.newContext({ baseURL: baseURL! })).newPage();
  await signIn(other, 'jonas@example.com');
  await other.locator('app-panel-card', { hasText: 'Home' }).getByRole('button').click();
  await other.waitForURL('**/control');
  await choose(other, 'NEXA');
  await expect(tile(other, 'Television')).toContainText('Off');
  await expect.poll(async () => (await clouds.state()).nexa.listeners.length).toBe(2);

  await tile(page, 'Television').click();
  for (const phone of [page, other]) await expect(tile(phone, 'Television')).toContainText('On');
  await report(clouds, 11, 'notificationContact', false);
  await report(clouds, 7, 'notificationWater', true);
  await expect(tile(page, 'Front door')).toContainText('Open');
  await expect(tile(page, 'Dishwasher')).toContainText('Water leak detected!');

  await clouds.fail({ service: 'nexa', match: 'socket.io', drop: true });
  await report(clouds, 6, 'switchBinary', false);
  await expect(page.locator('app-nexa')).toContainText('Not up to date');
  await clouds.recover();
  await expect(tile(page, 'Television')).toContainText('Off');
  await expect(page.locator('app-nexa')).not.toContainText('Not up to date');
  await tile(page, 'Television').click();
  await expect(tile(page, 'Television')).toContainText('On');

  await clouds.fail({ service: 'nexa', match: '/call', status: 200, body: { cloudResult: 'NotConnected' }, times: 1 });
  await tile(page, 'Television').click();
  await page.locator('ion-alert').getByRole('button', { name: 'Ok' }).click();
  await changeBridge(clouds, { info: { cloudOK: false } });
  for (const phone of [page, other]) await pull(phone);
  for (const phone of [page, other]) {
    await expect(phone.locator('app-nexa')).toContainText('Cloud is not connected.');
    await expect(phone.locator('app-nexa .tile')).toHaveCount(0);
  }
  await changeBridge(clouds, { info: { cloudOK: true } });
  await page.locator('app-nexa').getByRole('button', { name: 'Retry' }).click();
  await expect(tile(page, 'Television')).toContainText('On');

  await other.locator('app-nexa').getByRole('button', { name: 'Options' }).click();
  await expect(other.locator('ion-action-sheet')).toContainText('Rooms');
  await expect(other.locator('ion-action-sheet')).not.toContainText('Nexa User');
  await other.context().close();
});

test('what the cloud tells oddly takes away neither a device nor its window', async ({ page, clouds }) => {
  const odd = (match: string, body: unknown) => clouds.fail({ service: 'nexa', match, status: 200, body });
  const gone = { hideInApp: 'false', roomId: 'gone' };
  const plug = { id: 7, ...gone, capabilities: [null, 'switchBinary'], lastEvents: { switchBinary: { value: 'true' } } };
  const lamp = {
    id: 8,
    ...gone,
    capabilities: ['switchBinary', 'switchLevel', 'color'],
    lastEvents: { switchBinary: null, switchLevel: { value: {} }, color: { value: 7 } },
  };
  await odd('/bridges', [{ id: 'NX-50112' }]);
  await odd('/v1/rooms', [null, { id: 3 }]);
  await odd('/v1/nodes', [null, plug, lamp]);
  await openPage(page, 'Flat', 'NEXA');
  await expect(page.getByText("Some entries can't be shown")).toBeVisible();
  await expect(room(page, 'Room 3')).toBeVisible();
  await room(page, 'All device').click();
  await expect(tile(page, 'Device ID: 7')).toContainText('On');
  await expect(tile(page, 'Device ID: 8')).toContainText('Unknown');
  await tile(page, 'Device ID: 8').click();
  await expect(modal(page).getByText('Adjust color')).toBeVisible();
  await close(page);
  await menu(page, 'System informations');
  await expect(modal(page)).toContainText(/Version\s*Unknown/);
  await close(page);
  await menu(page, 'Device Management');
  await modal(page).getByText('Device ID: 7').click();
  await expect(modal(page).getByLabel('Device name')).toHaveValue('Device ID: 7');
});

test('a lamp is dimmed and coloured; what it refuses goes back', async ({ page, clouds }) => {
  await openHome(page);
  await tile(page, 'Floor lamp').click();
  const slider = modal(page).getByRole('slider', { name: 'Adjust level' });
  await expect(slider).toHaveAttribute('aria-valuenow', '55');
  const bar = (await modal(page).locator('app-number .range-bar').first().boundingBox())!;
  const moveTo = (level: number) => page.mouse.move(bar.x + (bar.width * level) / 100, bar.y + bar.height / 2);
  await moveTo(55);
  await page.mouse.down();
  await moveTo(37);
  await page.mouse.up();
  await expect.poll(async () => (await calls(clouds, '/nodes/2/call')).map(({ body }) => body)).toEqual([{ cap: 'switchLevel', value: 0.37 }]);
  await modal(page).getByRole('button', { name: '#FF0000' }).click();
  await expect(modal(page).locator('.wheel')).toHaveAttribute('aria-valuetext', '#FF0000');
  expect((await bridge(clouds)).nodes[2].lastEvents.color.value).toBe('#FF0000');

  await clouds.fail({ service: 'nexa', match: '/call', status: 500, body: { error: 'Busy' } });
  await slider.focus();
  await page.keyboard.press('ArrowLeft');
  await page.locator('ion-alert').getByRole('button', { name: 'Ok' }).click();
  await expect(slider).toHaveAttribute('aria-valuenow', '37');
  await clouds.recover();
  await close(page);
  await expect(tile(page, 'Floor lamp')).toContainText('37 %');
});

test('devices join the bridge, which never stays open behind people', async ({ page, clouds }) => {
  await openHome(page);
  await menu(page, 'Device Management');
  const start = () => modal(page).getByRole('button', { name: 'Add', exact: true }).click();
  await start();
  await expect(modal(page)).toContainText('Waiting for the response from the device...');
  await clouds.forward(3000);
  await expect(modal(page)).toContainText('New device found...');
  await clouds.forward(2000);
  await expect(modal(page)).toContainText('Almost done...');
  await clouds.forward(2000);
  await expect(modal(page)).toContainText('Device added successfully');
  await expect(modal(page)).toContainText('Device ID: 12');
  await modal(page).getByLabel('Device name').fill('Garden lamp');
  await modal(page).locator('ion-select').click();
  await page.locator('ion-action-sheet').getByText('Bedroom').click();
  await expect(page.locator('ion-action-sheet')).toHaveCount(0); // two overlays that close at once leave the page hidden from screen readers
  await modal(page).getByRole('button', { name: 'Done' }).click();
  await expect(tile(page, 'Garden lamp')).toContainText('Unknown'); // whichever room was chosen before

  const run = async () => (await bridge(clouds)).run;
  await changeBridge(clouds, { isSilent: true });
  await menu(page, 'Device Management');
  await start();
  await expect.poll(run).toBe('include');
  await toast(page, 'Something went wrong');
  await expect.poll(run).toBeNull();
  await changeBridge(clouds, { isSilent: false });
  await start();
  await expect(modal(page)).toContainText('Inclusion in progress...');
  await page.evaluate(() => void setTimeout(() => document.dispatchEvent(new Event('backbutton'))));
  await expect(modal(page)).toHaveCount(0);
  await expect.poll(run).toBeNull();

  // Nor does a bridge that has gone away keep them there.
  await menu(page, 'Device Management');
  await start();
  await expect(modal(page)).toContainText('Inclusion in progress...');
  await changeBridge(clouds, { info: { cloudOK: false } });
  await close(page);
  await expect(modal(page)).toHaveCount(0);
  await toast(page, 'The bridge could not be reached. It may go on searching for devices.');
  await expect(page.locator('app-nexa')).toContainText('Cloud is not connected.');
  await menu(page, 'Rooms');
  await expect(modal(page)).toContainText('Cloud is not connected.');
  await changeBridge(clouds, { info: { cloudOK: true } });
  await expect(modal(page).getByRole('button', { name: 'Bedroom' })).toBeVisible({ timeout: 20_000 });
  await close(page);

  await clouds.fail({ service: 'nexa', match: 'v1/nodes', delay: 3000, times: 1 });
  await pull(page);
  await expect.poll(async () => (await calls(clouds, 'v1/nodes')).at(-1).status).toBeUndefined();
  await choose(page, 'Switch Panel');
  await page.locator('app-panel-card', { hasText: 'Flat' }).getByRole('button').click();
  await page.waitForURL('**/control');
  await choose(page, 'NEXA');
  await expect(tile(page, 'Ceiling light')).toBeVisible();
  await expect.poll(async () => (await clouds.state()).nexa.listeners.map(({ bridges }: { bridges: string[] }) => bridges)).toEqual([['NX-50112']]);
  await page.waitForTimeout(3000); // the late answer
  await expect(page.locator('app-nexa .tile')).toHaveCount(1);
});

test('rooms are made once, pictured, marked and deleted', async ({ page, clouds }) => {
  await openHome(page);
  await menu(page, 'Rooms');
  await modal(page).getByRole('button', { name: 'Add room' }).click();
  await modal(page).getByLabel('Room name').fill('addNew');
  await modal(page).getByRole('button', { name: 'Hall' }).click();
  await page.route('**/v1/rooms', async route => {
    if (route.request().method() !== 'POST') return route.fallback();
    await route.fetch(); // it is done, but nobody hears of it
    await route.abort();
  });
  await modal(page).getByRole('button', { name: 'Done' }).click();
  const card = modal(page).locator('li', { hasText: 'addNew' });
  await expect(card).toHaveCount(1);
  const made = async () =>
    Object.values<{ name: string; backURL: string; favorite: boolean }>((await bridge(clouds)).rooms).filter(({ name }) => name === 'addNew');
  expect(await made()).toEqual([{ name: 'addNew', backURL: expect.stringContaining('/hall.svg'), favorite: false }]);

  await card.getByRole('button', { name: 'Room marked as favorite' }).click();
  await toast(page, 'Room marked as favorite');
  expect(await made()).toMatchObject([{ favorite: true }]);
  await close(page);
  await room(page, 'addNew').click();
  await expect(page.locator('app-nexa')).toContainText('Not belong any devices to this room.');
  await menu(page, 'Rooms');
  await card.getByRole('button').first().click();
  await modal(page).getByRole('button', { name: 'Delete room' }).click();
  await expect(card).toHaveCount(0);
  await close(page);
  await expect(page.getByRole('button', { name: 'All device', pressed: true })).toBeVisible();
  await expect(tile(page, 'Reading lamp')).toBeVisible();
});
