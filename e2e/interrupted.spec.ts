// People begin to fill something in, and something comes between.
import type { Locator, Page } from '@playwright/test';
import { PASSWORD, beAway, expect, openPage, test, type Clouds } from './journey.ts';

const HOME = '001D94061A01';
const FLAT = '00F1A701';
const CAMERA = '7A0C1LIV0001';

const modal = (page: Page) => page.locator('ion-modal:not(.overlay-hidden)').last();
const press = (within: Page | Locator, name: string | RegExp) => within.getByRole('button', { name, exact: true }).click();
const recordIn = async (clouds: Clouds, collection: string, holds: (record: Record<string, unknown>) => boolean) =>
  Object.entries((await clouds.state()).documents as Record<string, Record<string, unknown>>).find(
    ([path, record]) => path.startsWith(`${collection}/`) && holds(record),
  )?.[1];
const isAnna = ({ email }: Record<string, unknown>) => email === 'anna@example.com';

async function openNotifications(page: Page): Promise<void> {
  await openPage(page, 'Home', 'Options');
  await page.getByRole('main').getByText('Notifications').click();
  await page.waitForURL('**/notifications');
}

async function openCamera(page: Page, setting: string, screen: string): Promise<Locator> {
  await openPage(page, 'Home', 'Dahua devices');
  await page.locator('app-dahua-devices ion-item', { hasText: 'Living room' }).first().click();
  await page.locator('app-device-details').getByRole('button', { name: setting }).click();
  return page.locator(screen);
}

interface Form {
  onPhone?: true;
  /** Opens it, and changes something in it. Answers with its place on the screen. */
  begin(page: Page, clouds: Clouds): Promise<Locator>;
  save(page: Page): Promise<unknown>;
  stored(clouds: Clouds): Promise<unknown>;
  expected: unknown;
}

const FORMS: Record<string, Form> = {
  'the place of a panel': {
    begin: async page => {
      await openPage(page, 'Home', 'Options');
      await page.getByRole('main').getByText('System settings').click();
      await press(page, 'Update panel location');
      await expect(page.getByRole('button', { name: 'Set position' })).toBeEnabled();
      await page.getByPlaceholder('Search location...').fill('Storto');
      await Promise.all([page.waitForResponse(/\/v1\/places\/\w/), page.getByRole('button', { name: 'Stortorget' }).click()]);
      return modal(page);
    },
    save: page => press(page, 'Set position'),
    stored: async clouds => (await clouds.state()).crow.panels[HOME],
    expected: expect.objectContaining({ latitude: expect.closeTo(59.9127, 4), longitude: expect.closeTo(10.7461, 4) }),
  },
  'what a phone is told': {
    onPhone: true,
    begin: async page => {
      await openNotifications(page);
      const card = page.locator('app-push-card');
      await card.getByRole('checkbox', { name: 'Arm', exact: true }).click();
      return card;
    },
    save: page => press(page.locator('app-push-card'), 'Save changes'),
    stored: async clouds => {
      const { notifications } = (await recordIn(clouds, 'FCM_tokens', isAnna)) as { notifications: { mac: string; groups: string[] }[] };
      return notifications.find(({ mac }) => mac === HOME)!.groups;
    },
    expected: expect.not.arrayContaining(['arm']),
  },
  'what another address is mailed': {
    begin: async page => {
      await openNotifications(page);
      await page.locator('app-crow-mail-cards ion-item').last().click();
      await modal(page).getByRole('checkbox', { name: 'Configuration' }).click();
      return modal(page);
    },
    save: page => press(modal(page), 'Done'),
    stored: async clouds => Object.values((await clouds.state()).crow.panels[HOME].recipients).at(-1),
    expected: expect.objectContaining({ notifications_filter: expect.objectContaining({ configuration: true }) }),
  },
  'a ready sentence': {
    begin: async page => {
      await openPage(page, 'Home', 'Zadazo Ra Zeru');
      await press(page, 'OK');
      await page.locator('ion-segment-button', { hasText: 'Settings' }).click();
      await page.getByText('Pre-defined messages').click();
      await page.getByRole('textbox', { name: '1', exact: true }).fill('Thanks!');
      return page.locator('app-help-settings');
    },
    save: page => press(page, 'Update'),
    stored: async clouds => ((await recordIn(clouds, 'ChatPredefinedMessages', isAnna)) as { messages: string[] } | undefined)?.messages[0],
    expected: 'Thanks!',
  },
  'a camera’s time zone': {
    begin: async page => {
      const zone = await openCamera(page, 'Timezone settings', 'app-device-timezone');
      await zone.locator('ion-toggle').click();
      return zone;
    },
    save: page => press(modal(page), 'Save'),
    stored: async clouds => (await clouds.state()).cameras.devices[CAMERA].zone,
    expected: expect.objectContaining({ beginSunTime: '', endSunTime: '' }),
  },
  'a camera’s recording plan': {
    begin: async (page, clouds) => {
      const plan = [{ beginTime: '22:00:00', endTime: '23:00:00', period: 'Sunday' }];
      const [channel] = Object.values((await clouds.state()).cameras.devices[CAMERA].channels as object[]);
      await clouds.change({ cameras: { devices: { [CAMERA]: { channels: [{ ...channel, plan }] } } } });
      const plans = await openCamera(page, 'Recording settings', 'app-device-recording');
      await press(plans, 'Mon');
      return plans;
    },
    save: page => press(modal(page), 'Save'),
    stored: async clouds => (Object.values((await clouds.state()).cameras.devices[CAMERA].channels) as { plan: { period: string }[] }[])[0]!.plan[0]!.period,
    expected: 'Monday,Sunday',
  },
  'a picker of a rule': {
    begin: async page => {
      await openPage(page, 'Home', 'Options');
      await press(page.locator('app-options'), 'Home automation');
      await press(page, 'Create preset');
      const entry = (name: string) => modal(page).locator('ion-accordion > ion-item').getByText(name, { exact: true }).click();
      await press(modal(page), 'Add trigger');
      await entry('Output state');
      await press(modal(page), 'Sauna');
      await press(modal(page), 'On');
      await press(modal(page), 'Select actions');
      await entry('Switch on');
      await press(modal(page), 'Garden lights');
      return modal(page);
    },
    save: async page => {
      for (const name of ['Next', 'Skip', 'Done']) await press(modal(page), name);
    },
    stored: async clouds => (await recordIn(clouds, 'AutomationRules', ({ event }) => !!event))?.['event'],
    expected: expect.objectContaining({ params: { actions: [expect.objectContaining({ deviceName: 'Garden lights', function: 'SWITCH_ON' })] } }),
  },
  'a new password in the middle of the migration': {
    begin: async page => {
      await page.goto('/');
      await press(page, 'Old account');
      await page.waitForURL('**/norvane1-migration');
      await expect(page.getByLabel('E-mail')).toHaveCount(1); // the page before has one, too
      await page.getByLabel('E-mail').fill('olav@example.com');
      await press(page, 'Next');
      await page.getByLabel('Tyco/Visonic password').fill(PASSWORD);
      await press(page, 'Next');
      await press(page, 'Different password');
      await page.getByLabel('Your password', { exact: true }).fill(PASSWORD);
      await page.getByLabel('Confirm password').fill(PASSWORD);
      return page.locator('app-norvane1-migration');
    },
    save: async page => press(page, 'Next'),
    stored: async clouds => recordIn(clouds, 'Authentications_v2', ({ email }) => email === 'olav@example.com'),
    expected: expect.anything(),
  },
  'a hub’s new device': {
    begin: async (page, clouds) => {
      await clouds.change({ hub: { settings: { searchSeconds: 1 } } });
      await openPage(page, 'Flat', 'Devices');
      await press(page, 'Add device');
      await modal(page).getByLabel('Name', { exact: true }).fill('Garage');
      await modal(page).getByLabel('Device ID').fill('5E90A3');
      await modal(page).locator('ion-select').first().click();
      await page.locator('ion-action-sheet').getByText('Kitchen').click();
      await expect(page.locator('ion-action-sheet')).toHaveCount(0);
      return modal(page);
    },
    save: page => press(modal(page), 'Add device'),
    stored: async clouds => {
      const { devices, rooms } = (await clouds.state()).hub.hubs[FLAT];
      const added = Object.values(devices as Record<string, { deviceName: string; roomId: string }>).find(({ deviceName }) => deviceName === 'Garage');
      return rooms[added?.roomId ?? '']?.roomName;
    },
    expected: 'Kitchen',
  },
};

/** Where each thing stands that people can touch there, and what it holds. */
const lookAt = (form: Locator) =>
  form.evaluate(form =>
    [...form.querySelectorAll<HTMLInputElement>('input, ion-checkbox, ion-toggle, ion-select, ion-button, button')].flatMap(each => {
      const { x, y, width } = each.getBoundingClientRect();
      const what = [each.textContent?.trim() || each.ariaLabel, each.value, each.checked, each.ariaPressed, Math.round(x), Math.round(y)];
      return width ? what.join(' | ') : [];
    }),
  );

for (const [name, { onPhone, begin, save, stored, expected }] of Object.entries(FORMS))
  test(`${name} stays as it was changed, in a pocket and on an open page, and is saved like that`, async ({ page: browser, newDevice, clouds }) => {
    const page = onPhone ? await newDevice('phone') : browser;
    await page.clock.install();
    const form = await begin(page, clouds);
    await page.waitForTimeout(1000); // whatever still glides
    const before = await lookAt(form);
    expect(before.length).toBeGreaterThan(1);
    await beAway(page, undefined, 2);
    await page.waitForTimeout(1000);
    expect(await lookAt(form)).toEqual(before);
    for (let minute = 0; minute < 8; minute++) await page.clock.fastForward(50_000); // after a whole one it would have slept
    await page.clock.fastForward(20_000); // the backend heard nothing of these minutes: by now it is connected again
    await page.waitForTimeout(1000);
    expect(await lookAt(form)).toEqual(before);
    await save(page);
    await expect.poll(() => stored(clouds)).toEqual(expected);
  });

test('half a code, a look into another tab, the other half: the hub gets the whole one, once', async ({ page, context, clouds }) => {
  const changes = async () => (await clouds.requests('hub')).filter(({ method, path }) => method === 'PUT' && /devices/.test(path)).length;
  await openPage(page, 'Flat', 'Keypads');
  await page.getByText('Keypad by the door').click();
  await press(page.locator('app-ajax-device'), 'Settings');
  const code = page.locator('app-ajax-edit-device').getByLabel('Keypad code');
  await code.click();
  await page.keyboard.type('47');
  // By itself the test's browser behaves as if each of its tabs had the focus.
  const browser = await context.newCDPSession(page);
  await browser.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  const other = await context.newPage();
  await other.bringToFront();
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(false);
  await page.bringToFront();
  await browser.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  await page.keyboard.type('11');
  expect(await changes()).toBe(0);
  await code.blur();
  await expect(page.getByText('Updated successfully')).toBeVisible();
  expect(await changes()).toBe(1);
  expect(Object.values((await clouds.state()).hub.hubs[FLAT].devices)).toContainEqual(
    expect.objectContaining({ deviceName: 'Keypad by the door', password: '4711' }),
  );
});

/** Taps it, and for the next 400 milliseconds wherever the answer opens that would carry something out. */
const tapInHurry = (button: Locator, answer: string) =>
  button.evaluate(async (button, answer) => {
    (button as HTMLElement).click();
    let taps = 0;
    for (const began = performance.now(); performance.now() - began < 400; await new Promise(resolve => setTimeout(resolve, 20))) {
      const { x, y, width, height } = document.querySelector(answer)?.getBoundingClientRect() ?? new DOMRect();
      if (!width) continue;
      taps++;
      (document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement | null)?.click();
    }
    return taps;
  }, answer);

const DELETIONS: [name: string, open: (page: Page) => Promise<Locator>, answer: string][] = [
  [
    'a Crow home',
    async page => {
      await openPage(page, 'Home', 'Options');
      await page.getByRole('main').getByText('System settings').click();
      return page.locator('app-crow-settings ion-button', { hasText: 'Delete' });
    },
    '.choices .ion-color-danger',
  ],
  [
    'the way into a hub',
    async page => {
      await openPage(page, 'Flat', 'Options');
      await page.getByRole('main').getByText('System settings').click();
      return page.locator('ion-button', { hasText: 'Unpair hub' });
    },
    'ion-alert .alert-button-role-confirm',
  ],
  [
    'a hub’s user',
    async page => {
      await openPage(page, 'Flat', 'Users');
      return page.locator('app-person-row ion-item', { hasText: 'Jonas' });
    },
    'ion-modal .ion-color-danger',
  ],
];

for (const [name, open, answer] of DELETIONS)
  test(`a second tap in a hurry doesn’t delete ${name}`, async ({ page, clouds }) => {
    const button = await open(page);
    // The first time its script may still have to come.
    await button.click();
    await page
      .getByRole('button', { name: /^(Cancel|Close|No)$/ })
      .last()
      .click();
    await expect(page.locator(answer)).toHaveCount(0);
    expect(await tapInHurry(button, answer)).toBeGreaterThan(0);
    await expect(page.locator(answer).last()).toBeEnabled();
    await page.waitForTimeout(1000);
    await expect(page.locator(answer).last()).toBeVisible();
    expect((await clouds.requests()).filter(({ method }) => method === 'DELETE')).toEqual([]);
    await page.locator(answer).last().click();
    await expect.poll(async () => (await clouds.requests()).filter(({ method }) => method === 'DELETE')).not.toEqual([]);
  });
