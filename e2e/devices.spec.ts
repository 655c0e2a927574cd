/*
 * These browser tests drive the device pages of one hub: settings, pairing, unpairing and adding.
 * They act on the page by visible texts and labels, then read the simulated hub through
 * `clouds.state()` to check that what the screen shows was also stored. `clouds.change` alters the
 * hub behind the app's back, and `clouds.fail` slows its answers, so that races can be played on
 * purpose. Steps within a test build on each other: modals stack up and are closed from the top
 * down, and records made or removed early decide what later lines may expect.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, loseAnswer, openPage, test } from './journey.ts';

const FLAT = '00F1A701';
const FRONT_DOOR = '30A1C001';
const WINDOW = '30A1C014';

/**
 * `hasText` finds any row that contains the name, whatever its case. Clicking needs exactly one
 * match, so a name used here must not also occur in the row of another device.
 */
const device = (page: Page, name: string) => page.locator('app-hub-device .about', { hasText: name });
const editor = (page: Page) => page.locator('app-ajax-edit-device');
const close = (modal: Locator) => modal.getByRole('button', { name: 'Close' }).click();

/**
 * Leaves two modals open, the details of the device and the editor above them. A caller that wants
 * the list back closes the editor first and the details last. The wait for the name field makes
 * sure that the editor has been drawn before the caller goes on.
 */
async function openSettings(page: Page, name: string): Promise<void> {
  await device(page, name).click();
  await page.locator('app-ajax-device').getByRole('button', { name: 'Settings' }).click();
  await expect(editor(page).getByLabel('Device name')).toBeVisible();
}

test('a device tells how it is, and keeps what was set, also when the phone goes back at once', async ({ page, clouds }) => {
  // Reads the hub anew on each call, which lets `expect.poll(stored)` repeat it until a late write
  // has landed.
  const stored = async (id = FRONT_DOOR) => (await clouds.state()).hub.hubs[FLAT].devices[id];
  await clouds.change({ hub: { hubs: { [FLAT]: { devices: { [FRONT_DOOR]: { tampered: true } } } } } });
  await openPage(page, 'Flat', 'Devices');
  await device(page, 'Front door').click();
  const details = page.locator('app-ajax-device');
  await expect(details).toContainText('Door Protect Plus');
  await expect(details.getByRole('img', { name: 'Strong' })).toBeVisible();
  await expect(details.locator('.is-armed')).toHaveText(/Lid\s*Open/);

  await details.getByRole('button', { name: 'Settings' }).click();
  const delay = editor(page).getByLabel('Delay when entering, sec');
  // 121 is the first value above the range, and 120, filled in further down, is the last one
  // inside it. Filling alone leaves the field focused, so the blur is what ends the entry. The hub
  // must still hold 30 afterwards.
  await delay.fill('121');
  await delay.blur();
  await expect(editor(page).getByRole('alert')).toHaveText('The interval must be 0-120 seconds.');
  expect((await stored()).alarmDelaySeconds).toBe(30);

  // The answer to a first change is slow, a second one follows at once, and another phone renames the device.
  await clouds.fail({ service: 'hub', match: `/devices/${FRONT_DOOR}`, delay: 4000, times: 2 });
  await editor(page).getByRole('switch', { name: 'Arm in night mode' }).click();
  // This click comes without waiting for the first switch, whose answer is held back for four
  // seconds. Neither change may undo the other, and the sensitivity setting has to disappear along
  // with its switch.
  await editor(page).getByRole('switch', { name: 'Shock sensor' }).click();
  await expect(editor(page).getByText('Shock sensor sensitivity')).toBeHidden();
  // `fromLater` is a field this test makes up. It survives only if saving does not write back an
  // older copy of the whole device, and the same goes for the new name.
  await clouds.change({ hub: { hubs: { [FLAT]: { devices: { [FRONT_DOOR]: { deviceName: 'Main door', fromLater: 7 } } } } } });
  await delay.fill('120');
  // There is no blur this time: closing the editor straight after typing must still save the 120.
  await close(editor(page));
  await expect.poll(stored).toMatchObject({ alarmDelaySeconds: 120, nightModeArm: false, shockSensorAware: false, deviceName: 'Main door', fromLater: 7 });
  await expect(details).toContainText(/Delay when entering, sec\s*120/);
  await close(details);
  await expect(device(page, 'Main door')).toBeVisible();
});

test('a range extender is paired with devices; a device that was unpaired is gone', async ({ page, clouds }) => {
  const devices = async () => (await clouds.state()).hub.hubs[FLAT].devices;
  await openPage(page, 'Flat', 'Devices');
  await openSettings(page, 'Range extender');
  await editor(page).getByText('Pair with device').click();
  const pairing = page.locator('app-range-extender');
  // The accessible name stays the same whether the device is paired or not, so one locator serves
  // for both clicks, and `aria-pressed` tells the state.
  const pair = (name: string) => pairing.getByRole('button', { name: `Pair with device: ${name}` });
  await pair('Bedroom window').click();
  await expect(pair('Bedroom window')).toHaveAttribute('aria-pressed', 'true');
  // The hub is read once, without polling, so the button may only show as pressed when the pairing
  // has been stored.
  expect((await devices())[WINDOW].assignedExtender).toBe(21);
  await pair('Bedroom window').click();
  await expect(pair('Bedroom window')).toHaveAttribute('aria-pressed', 'false');
  await pair('Living room camera').click();
  await expect(page.getByText("Range extender doesn't support binding for the selected device")).toBeVisible();
  await close(pairing);
  await close(editor(page));
  await close(page.locator('app-ajax-device'));

  // Going back doesn't leave a device on the screen that is on its way out of the hub.
  await openSettings(page, 'Panic button');
  await clouds.fail({ service: 'hub', match: 'DELETE', delay: 2000, times: 1 });
  await editor(page).getByRole('button', { name: 'Unpair device' }).click();
  // The timer lets `evaluate` return before the event fires. The event then arrives while the
  // deletion is still held back for two seconds, and the app must end with no modal open and the
  // device gone from the list.
  await page.evaluate(() => void setTimeout(() => document.dispatchEvent(new Event('backbutton'))));
  await expect(page.getByText('Device removed successfully')).toBeVisible();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(device(page, 'Panic button')).toHaveCount(0);
});

test('a device is added by its code, also when the answer is lost, and with a new room in an empty hub', async ({ page, clouds }) => {
  const hub = async () => (await clouds.state()).hub.hubs[FLAT];
  await clouds.change({ hub: { settings: { searchSeconds: 1 } } });
  await openPage(page, 'Flat', 'Devices');
  await page.getByRole('button', { name: 'Add device' }).click();
  const adding = page.locator('app-ajax-add-device');
  const submit = adding.getByRole('button', { name: 'Add device' });
  // Without `exact`, "Name" would match every label that contains the word, in any case.
  await adding.getByLabel('Name', { exact: true }).fill('Garage');
  await adding.getByLabel('Device ID').fill('2B7C4D10');
  // Eight characters keep the button disabled, while the six of "AAAAAA" and the nine of
  // "2B7C4D101" below let it be pressed.
  await expect(submit).toBeDisabled();
  await adding.getByLabel('Device ID').fill('AAAAAA');
  await submit.click();
  await expect(page.getByText('Device not found')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  // A failed search keeps the form filled in, so the next try only has to replace the ID.
  await expect(adding.getByLabel('Name', { exact: true })).toHaveValue('Garage');

  // Listing and adding share this address. Only the POST loses its answer; other requests go
  // through, so the app can still read the list and find that the device was added.
  await page.route('**/hubs/*/devices', route => (route.request().method() === 'POST' ? loseAnswer(route) : route.fallback()));
  await adding.getByLabel('Device ID').fill('5E90A3');
  await submit.click();
  await expect(page.getByText('Device added successfully (Garage)')).toBeVisible();
  await expect(device(page, 'Garage')).toBeVisible();
  await page.unroute('**/hubs/*/devices');

  // Who gives up while the hub searches hears nothing more of it.
  await page.getByRole('button', { name: 'Add device' }).click();
  await adding.getByLabel('Name', { exact: true }).fill('Cellar');
  await adding.getByLabel('Device ID').fill('AAAAAA');
  // The wait is set up before the click, since a response that came earlier would be missed. It is
  // awaited only after the form has been closed, which puts the closing ahead of the answer.
  const answer = page.waitForResponse(response => response.request().method() === 'POST' && response.url().endsWith('/devices'));
  await submit.click();
  await close(adding);
  await answer;
  // A count of zero passes at once when nothing is there yet. The half second gives a late alert
  // or toast the time to appear and fail the test.
  await page.waitForTimeout(500);
  await expect(page.locator('ion-alert, ion-toast')).toHaveCount(0);

  const { rooms, devices } = await hub();
  // Turns records into a patch that removes them: `{ a: x, b: y }` becomes `{ a: null, b: null }`.
  // The reload that follows makes the app start from the emptied hub.
  const without = (records: object) => Object.fromEntries(Object.keys(records).map(id => [id, null]));
  await clouds.change({ hub: { hubs: { [FLAT]: { rooms: without(rooms), devices: without(devices) } } } });
  await page.reload();
  await page.getByRole('button', { name: 'Add device' }).click();
  await adding.getByLabel('Name', { exact: true }).fill('Shed');
  await adding.getByLabel('Device ID').fill('2B7C4D101');
  await adding.getByRole('button', { name: 'Add room' }).click();
  const room = page.locator('app-room-add');
  await room.getByLabel('Room name').fill('Garden');
  await room.getByRole('button', { name: 'Save' }).click();
  await submit.click();
  await expect(device(page, 'Shed')).toBeVisible();
  // The first device is the new one, because all others were removed above. Its `roomId` must lead
  // to the room made inside the form, and it gets a group although the test chose none.
  const [added] = Object.values((await hub()).devices as Record<string, { roomId: string; groupId: string }>);
  expect((await hub()).rooms[added!.roomId].roomName).toBe('Garden');
  expect(added!.groupId).toBe('00000001');
});
