import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, pull, signIn, test } from './journey.ts';

const HOME = '001D94061A01';
const FLAT = '00F1A701';

async function openPage(page: Page, name: string): Promise<void> {
  await page.getByRole('banner').getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('navigation').getByRole('link', { name, exact: true }).click();
}

async function openZones(page: Page, system: string, name = 'Devices'): Promise<void> {
  await signIn(page);
  await page.locator('app-panel-card', { hasText: system }).getByRole('button').click();
  await expect(page.locator('.state-line')).toBeVisible();
  await openPage(page, name);
}

const zone = (page: Page, name: string) => page.locator('app-zones ion-card').filter({ has: page.getByText(name, { exact: true }) });
const device = (page: Page, name: string) => page.locator('app-hub-device').filter({ has: page.getByText(name, { exact: true }) });

async function expectAccessible(page: Page): Promise<void> {
  const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join(' | ')}`)).toEqual([]);
}

test('what has no name goes by its kind and number, wherever it shows', async ({ page, clouds }) => {
  await clouds.change({ crow: { panels: { [HOME]: { zones: { 3: { name: '', state: true } }, keypads: { 1: { name: '', battery_low: true } } } } } });
  await openZones(page, 'Home', 'Zones');
  await expect(zone(page, 'Zone 3')).toContainText('OPEN');
  await expect(page.getByRole('switch', { name: 'Bypass: Zone 3' })).toBeVisible();
  const shown = { Control: 'Zone 3 · is open', Troubles: 'Keypad 1', Keypads: 'Keypad 1' };
  for (const [entry, text] of Object.entries(shown)) {
    await openPage(page, entry);
    await expect(page.getByText(text).first()).toBeVisible();
  }
});

test('a window that was opened shows after a pull; it is bypassed and renamed', async ({ page, clouds }) => {
  await openZones(page, 'Home', 'Zones');
  const window = zone(page, 'Kitchen window');
  await expect(window).toContainText('Closed');
  await expectAccessible(page);
  await clouds.change({ crow: { panels: { [HOME]: { zones: { 3: { state: true } } } } } });
  await pull(page);
  await expect(window).toContainText('OPEN');
  await expect(window).toHaveClass(/is-armed/);

  const bypass = page.getByRole('switch', { name: 'Bypass: Kitchen window' });
  await bypass.click();
  await expect(bypass).toBeChecked();
  await expect.poll(async () => (await clouds.state()).crow.panels[HOME].zones[3].bypass).toBe(true);
  await page.reload();
  await expect(bypass).toBeChecked();
  await clouds.fail({ service: 'crow', match: 'PATCH', status: 500, times: 1 });
  await bypass.click();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(bypass).toBeChecked();

  await page.getByRole('switch', { name: 'Bypass: Indoor siren' }).hover(); // the last one
  await expect(page.getByText('Bypass', { exact: true })).toBeInViewport({ ratio: 1 });

  await window.getByRole('button').click();
  const modal = page.locator('ion-modal');
  await expect(modal.getByLabel('Zone name')).toHaveValue('Kitchen window');
  await expectAccessible(page);
  await modal.getByLabel('Zone name').fill('Pantry window');
  await modal.getByLabel('User code').fill('9999');
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByText('User code is wrong')).toBeVisible();
  await expect(modal.getByLabel('Zone name')).toHaveValue('Pantry window');
  await modal.getByLabel('User code').fill('1234');
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByText('Name changed')).toBeVisible();
  await expect(modal).toHaveCount(0);
  await expect(zone(page, 'Pantry window')).toContainText('OPEN');
});

test('a panel that its cloud has lost is named on each page that shows its state, until it is back', async ({ page, clouds }) => {
  const lost = page.locator('ion-router-outlet ion-content').last().getByRole('status').getByText('Panel is not connected'); // not on the page that is left
  await openZones(page, 'Home', 'Options');
  await clouds.change({ crow: { panels: { [HOME]: { state: 'OFFLINE' } } } });
  for (const name of ['Outputs', 'Keypads', 'Sensors', 'Cameras', 'Troubles', 'Events', 'Zones']) {
    await page.route(new RegExp(`panels/${HOME}/$`), route => route.abort(), { times: 1 }); // each page's first answer gets lost
    await openPage(page, name);
    await expect(page.getByRole('heading', { level: 1, name })).toBeVisible();
    await expect(lost).toBeVisible();
  }
  await clouds.change({ crow: { panels: { [HOME]: { state: 'ONLINE' } } } });
  await pull(page);
  await expect(lost).toHaveCount(0);
});

test('devices of a PowerManage panel stand by their class; only some panels let people bypass them', async ({ page, clouds }) => {
  await openZones(page, 'Cabin');
  await expect(page.getByRole('heading', { level: 2 })).toContainText(['Control panel', 'Gsm', 'Power link', 'Device', 'Siren', 'Keypad', 'Keyfob']);
  await expectAccessible(page);
  const bypass = page.getByRole('switch', { name: 'Bypass: Front door' });
  await bypass.click();
  await expect(page.getByText('Bypass ON.')).toBeVisible();
  await expect(bypass).toBeChecked();
  const isBypassed = async () => (await clouds.state()).powermanage.panels.C4B1N0.devices[101].traits.bypass.enabled;
  expect(await isBypassed()).toBe(true);

  await zone(page, 'Hallway siren').getByRole('button').click();
  const modal = page.locator('ion-modal');
  await modal.getByLabel('Device name').fill('Loud siren');
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(zone(page, 'Loud siren')).toBeVisible();

  await zone(page, 'Living room camera').getByRole('button', { name: 'Alarm in memory' }).click();
  await expect(page).toHaveURL(/\/alarms$/);

  await openPage(page, 'Switch Panel');
  await page.locator('app-panel-card', { hasText: 'Harbour' }).getByRole('button').click();
  await expect(page.locator('.state-line')).toBeVisible();
  await openPage(page, 'Devices');
  await expect(zone(page, 'Office door')).toBeVisible();
  await expect(page.getByRole('switch')).toHaveCount(0);
});

test('the rooms of a hub: a photo on demand, a socket, a device that never answered, and nothing added while it is armed', async ({ page, clouds }) => {
  await openZones(page, 'Flat');
  await expect(page.getByRole('heading', { level: 2 })).toHaveText(['Hub', 'Bathroom', 'Bedroom', 'Hall', 'Kitchen', 'Living room', 'Terrace']);
  await expectAccessible(page);

  const lamp = page.getByRole('switch', { name: 'Floor lamp' });
  await expect(lamp).toBeChecked();
  await lamp.click();
  await expect(lamp).not.toBeChecked();
  await expect.poll(async () => (await clouds.state()).hub.hubs[FLAT].devices['30A1C007'].switchState).toEqual(['SWITCHED_OFF']);

  await device(page, 'Bathroom window').getByRole('button', { name: 'Unpair device' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Device removed successfully')).toBeVisible();
  await expect(device(page, 'Bathroom window')).toBeHidden();

  await clouds.change({ hub: { hubs: { [FLAT]: { groups: { '00000001': { state: 'ARMED' } } } } } });
  const reading = page.waitForResponse(/\/hubs\/\w+\/?$/);
  await pull(page);
  await (await reading).finished();
  await page.getByRole('button', { name: 'Add device' }).click();
  await expect(page.getByText('Cannot perform this operation while hub is armed.')).toBeVisible();

  await page.getByRole('button', { name: 'Take picture: Living room camera' }).click();
  await expect(page.getByText('Taking picture in progress...')).toBeVisible();
  await openPage(page, 'Events');
  await expect(page.getByRole('listitem').first()).toContainText('Living room camera · Received photo on demand');
});

test('a room opens over the control page, which follows what was switched there', async ({ page, clouds }) => {
  await clouds.change({ hub: { hubs: { [FLAT]: { record: { groupsEnabled: false } } } } });
  await signIn(page);
  await page.locator('app-panel-card', { hasText: 'Flat' }).getByRole('button').click();
  await page.getByRole('button', { name: 'Living room', exact: true }).click();
  const modal = page.locator('ion-modal');
  await modal.getByRole('switch', { name: 'Floor lamp' }).click();
  await expect(modal.getByRole('switch', { name: 'Floor lamp' })).not.toBeChecked();
  await expect(device(page, 'Coffee machine')).toHaveCount(0);
  await modal.getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('app-outputs-card').getByRole('switch', { name: 'Floor lamp' })).not.toBeChecked();

  await page.getByRole('button', { name: 'Living room', exact: true }).click();
  await modal.getByRole('button', { name: 'Balcony door' }).click();
  await expect(page).toHaveURL(/\/zones$/);
});
