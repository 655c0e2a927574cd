// What people change while the connection comes and goes, and while somebody else changes the same.
import type { Locator, Page } from '@playwright/test';
import { choose, expect, loseAnswers, loseConnection, openPage, test, toast, type Clouds } from './journey.ts';

const FLAT = '00F1A701';
const CODES = 'options/system-settings/ajax-hub-settings/access-codes';

const hubOf = async (clouds: Clouds) => (await clouds.state()).hub.hubs[FLAT];
const changeHub = (clouds: Clouds, patch: object) => clouds.change({ hub: { hubs: { [FLAT]: patch } } });
/** The uppermost one. */
const modal = (page: Page): Locator => page.locator('ion-modal:not(.overlay-hidden)').last();
const press = (page: Page, name: string) => modal(page).getByRole('button', { name, exact: true }).click();
const goTo = (page: Page, path: string) => page.goto(page.url().replace(/(\/main\/[^/]+).*/, `$1/${path}`));
const named = (records: object, name: string) =>
  Object.values(records as Record<string, { name?: string; roomName?: string; groupName?: string }>).filter(record =>
    [record.name, record.roomName, record.groupName].includes(name),
  );

test.describe.configure({ timeout: 120_000 });

test('what was made though nobody heard of it becomes what the form says', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Rooms');

  await goTo(page, CODES);
  await page.getByRole('button', { name: 'Add code' }).click();
  const type = async (name: string, code: string) => {
    await modal(page).getByLabel('Name').fill(name);
    for (const label of ['Access code', 'Access code confirm']) await modal(page).getByLabel(label, { exact: true }).fill(code);
    await press(page, 'Add');
  };
  let connect = await loseConnection(page, 'POST … /accessCodes');
  await type('Kari', '480211');
  await toast(page, 'Failed to connect');
  await connect();
  await type('Kari Berg', '480212');
  await toast(page, 'Access code added successfully');
  const { accessCodes } = await hubOf(clouds);
  expect([...named(accessCodes, 'Kari'), ...named(accessCodes, 'Kari Berg')]).toMatchObject([{ name: 'Kari Berg', password: '480212', index: 303 }]);

  // Who gives up finds it in the list.
  await page.getByRole('button', { name: 'Add code' }).click();
  connect = await loseConnection(page, 'POST … /accessCodes');
  await type('Cleaner', '480213');
  await toast(page, 'Failed to connect');
  await connect();
  await press(page, 'Cancel');
  await page
    .getByRole('button', { name: 'Yes' })
    .or(page.locator('ion-item', { hasText: 'Cleaner' }))
    .first()
    .waitFor();
  await expect(page.locator('ion-item', { hasText: 'Cleaner' })).toBeVisible();

  await goTo(page, 'groups');
  await page.getByRole('button', { name: 'Add group' }).click();
  connect = await loseConnection(page, 'POST … /groups');
  await modal(page).getByLabel('Group name').fill('Attic');
  await press(page, 'Save');
  await toast(page, 'Failed to connect');
  await connect();
  await modal(page).getByLabel('Group name').fill('Cellar');
  await press(page, 'Save');
  await expect(page.locator('.tile', { hasText: 'Cellar' })).toBeVisible();
  const { groups } = await hubOf(clouds);
  expect([named(groups, 'Attic').length, named(groups, 'Cellar').length]).toEqual([0, 1]);
});

test('what two phones change at once both holds, and what one has deleted the other reads', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Rooms');
  await goTo(page, CODES);
  const code = async () => (await hubOf(clouds)).accessCodes.C0DE0302;
  const right = (groupId: string, ...groupPermissions: string[]) => ({ groupId, groupPermissions });
  await changeHub(clouds, { accessCodes: { C0DE0302: { groupsPermissions: [right('00000001', 'ARM', 'DISARM'), right('00000002')] } } });
  await page.reload();
  await page.locator('ion-item', { hasText: 'Neighbour' }).click();
  await changeHub(clouds, { accessCodes: { C0DE0302: { groupsPermissions: [right('00000001'), right('00000002')] } } });
  await modal(page).locator('ion-select', { hasText: 'Group permissions' }).click();
  await page.getByRole('checkbox', { name: 'Terrace' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await toast(page, 'Updated successfully');
  expect((await code()).groupsPermissions).toEqual([right('00000001'), right('00000002', 'ARM', 'DISARM')]);

  await changeHub(clouds, { accessCodes: { C0DE0302: null } });
  await modal(page).getByRole('switch', { name: 'Night mode' }).click();
  await toast(page, 'Somebody has deleted this meanwhile.');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(page.locator('ion-item', { hasText: 'Neighbour' })).toHaveCount(0);

  await goTo(page, 'rooms');
  await page.getByRole('button', { name: 'Kitchen' }).click();
  await changeHub(clouds, {
    rooms: { [Object.entries<{ roomName: string }>((await hubOf(clouds)).rooms).find(([, { roomName }]) => roomName === 'Kitchen')![0]]: null },
  });
  await modal(page).getByLabel('Room name').fill('Pantry');
  await press(page, 'Save');
  await toast(page, 'Somebody has deleted this meanwhile.');
  await expect(page.locator('.tile', { hasText: 'Kitchen' })).toHaveCount(0);

  await goTo(page, 'zones');
  await page.getByRole('button', { name: 'Front door' }).click();
  await press(page, 'Settings');
  const [id] = Object.entries<{ deviceName: string }>((await hubOf(clouds)).devices).find(([, { deviceName }]) => deviceName === 'Front door')!;
  await expect(modal(page).getByRole('switch').first()).toBeVisible();
  await changeHub(clouds, { devices: { [id]: null } });
  await modal(page).getByRole('switch').first().click();
  await toast(page, 'Somebody has deleted this meanwhile.');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Front door' })).toHaveCount(0);
});

test('a room of a bridge is finished, keeps what others changed, and its deletion is told', async ({ page, clouds }) => {
  const rooms = async () => (await clouds.state()).nexa.bridges['NX-50112'].rooms as Record<string, { name: string; backURL: string; favorite: boolean }>;
  const changeRoom = (id: string, room: object | null) => clouds.change({ nexa: { bridges: { 'NX-50112': { rooms: { [id]: room } } } } });
  await openPage(page, 'Flat', 'NEXA');
  await page.locator('app-nexa').getByRole('button', { name: 'Options' }).click();
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Rooms' }).click();
  await press(page, 'Add room');
  await modal(page).getByLabel('Room name').fill('Attic');
  await modal(page).getByRole('button', { name: 'Hall' }).click();
  const connect = await loseConnection(page, 'POST … /v1/rooms');
  await press(page, 'Done');
  await toast(page, 'Failed to connect');
  await connect();
  await modal(page).getByRole('button', { name: 'Kitchen' }).click();
  await press(page, 'Done');
  const card = (name: string) => modal(page).locator('li', { hasText: name });
  await expect(card('Attic')).toHaveCount(1);
  const made = Object.entries(await rooms()).filter(([, { name }]) => name === 'Attic');
  expect(made).toMatchObject([[expect.anything(), { backURL: expect.stringContaining('/kitchen.svg') }]]);

  const [[id]] = made as [[string, object]];
  await changeRoom(id, { name: 'Loft' });
  await card('Attic').getByRole('button', { name: 'Room marked as favorite' }).click();
  await toast(page, 'Room marked as favorite');
  expect((await rooms())[id]).toMatchObject({ name: 'Loft', favorite: true });

  await card('Loft').getByRole('button').first().click();
  await changeRoom(id, null);
  await modal(page).getByLabel('Room name').fill('Studio');
  await press(page, 'Done');
  await toast(page, 'Somebody has deleted this meanwhile.');
  await expect(card('Loft')).toHaveCount(0);
});

test('a control that is saved at once shows what the cloud has when the answer was lost', async ({ page }) => {
  await openPage(page, 'Home', 'Dahua devices');
  await page.locator('app-dahua-devices ion-item', { hasText: 'Living room' }).first().click();
  const motion = page.locator('app-device-details').getByRole('switch', { name: 'Motion detection' });
  await expect(motion).toBeChecked();
  const lost = await loseAnswers(page, 'modifyDeviceAlarmStatus');
  await motion.click();
  await expect.poll(() => lost.length).toBe(1);
  await expect(page.locator('app-switch[aria-busy=true]')).toHaveCount(0);
  await expect(motion).not.toBeChecked();

  // The connection goes with it: then the old state is marked, and read anew when there is one again.
  const connect = await loseConnection(page, 'modifyDeviceAlarmStatus');
  await motion.click();
  await toast(page, 'Failed to connect');
  await expect(page.locator('app-device-details').getByRole('button', { name: 'Retry' })).toBeVisible();
  await connect();
  await expect(motion).toBeChecked();
  await page.locator('app-device-details').getByRole('button', { name: 'Close' }).click();

  await choose(page, 'Switch Panel');
  await page.locator('app-panel-card', { hasText: 'Cabin' }).getByRole('button').click();
  await page.waitForURL('**/control');
  await choose(page, 'Options');
  await page.getByRole('main').getByText('Notifications').click();
  const alerts = page.getByRole('checkbox', { name: 'Alert events' });
  await expect(alerts).toBeVisible();
  const before = await alerts.isChecked();
  const lostToo = await loseAnswers(page, 'POST … notifications/email');
  await alerts.click();
  await expect.poll(() => lostToo.length).toBe(1);
  await expect(page.locator('app-box[aria-busy=true]')).toHaveCount(0);
  await expect(alerts).toBeChecked({ checked: !before });
});

test('a failed Z-Wave device has gone as soon as the gateway has removed it', async ({ page }) => {
  await openPage(page, 'Cabin', 'Z-Wave');
  const lamp = page.locator('li', { has: page.locator('.tile', { hasText: 'Old lamp' }) });
  await lamp.getByRole('button', { name: 'Options' }).click();
  await lamp.getByRole('button', { name: 'Remove failed device' }).click();
  await loseAnswers(page, 'REMOVE_FAILED_DEVICE');
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await toast(page, 'Something went wrong');
  await expect(page.locator('ion-alert')).toBeVisible();
  await toast(page, 'Device removed successfully', 40_000);
  await expect(page.locator('ion-alert')).toHaveCount(0);
});
