import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { choose, expect, openPage, test } from './journey.ts';

const HOME = '001D94061A01';

test.describe.configure({ timeout: 120_000 }); // each tells a long story

async function expectAccessible(page: Page): Promise<void> {
  const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join(' | ')}`)).toEqual([]);
}

test('outputs: switched, refused, renamed with a panel code', async ({ page, clouds }) => {
  await openPage(page, 'Home', 'Outputs');
  const lights = page.getByRole('switch', { name: 'Garden lights' });
  await lights.click();
  await expect.poll(async () => (await clouds.state()).crow.panels[HOME].outputs[1].state).toBe(true);
  await expect(page.getByRole('switch', { name: 'Sauna' })).toBeDisabled();
  await expectAccessible(page);
  await clouds.fail({ service: 'crow', match: 'PATCH', status: 406, times: 1 });
  await lights.click();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(lights).toBeChecked();

  await page.getByRole('button', { name: /Garden lights/ }).click();
  await page.getByLabel('Output name').fill('Garden');
  await page.getByLabel('User code').fill('9999');
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByText('User code is wrong')).toBeVisible();
  await page.getByLabel('User code').fill('1234');
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByRole('switch', { name: 'Garden', exact: true })).toBeChecked();
  await choose(page, 'Control');
  await expect(page.locator('app-outputs-card').getByRole('switch', { name: 'Garden' })).toBeChecked();
});

test('pictures of a camera that stand on later pages show; one is taken, one deleted', async ({ page, clouds }) => {
  // Those of "Garden" are the oldest fifteen.
  const pictures = Object.fromEntries(
    Array.from({ length: 59 }, (_, index) => [
      index + 1000,
      { zone: index < 15 ? 13 : 12, type: 0, created: new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString() },
    ]),
  );
  const { zones, pictures: old } = (await clouds.state()).crow.panels[HOME];
  const idOf = (name: string) => Number(Object.keys(zones).find(id => zones[id].name === name));
  for (const picture of Object.values(pictures)) picture.zone = picture.zone === 13 ? idOf('Garden') : idOf('Living room');
  await clouds.change({ crow: { panels: { [HOME]: { pictures: { ...Object.fromEntries(Object.keys(old).map(id => [id, null])), ...pictures } } } } });
  await openPage(page, 'Home', 'Cameras');
  const garden = page.locator('ion-segment-button', { hasText: 'Garden' });
  const tiles = page.locator('.tile');
  await expect(tiles.first()).toBeVisible();
  // A swipe over a picture doesn't open it. The first leads to "Living room".
  await page.getByRole('button', { name: 'Change view' }).click();
  for (let swipe = 0; swipe < 2; swipe++) {
    await page.mouse.move(300, 400);
    await page.mouse.down();
    await page.mouse.move(120, 410, { steps: 4 });
    await page.mouse.up();
  }
  await expect(garden).toHaveClass(/segment-button-checked/);
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expect(tiles).toHaveCount(15);
  await expectAccessible(page);

  await clouds.fail({ service: 'crow', match: 'POST', delay: 1500, times: 1 });
  await page.getByRole('button', { name: 'Take picture' }).click();
  await expect(page.getByText('Garden is taking picture...')).toBeVisible();
  await expect(page.getByText('Picture saved')).toBeVisible();
  await expect(tiles).toHaveCount(16);
  await tiles.nth(2).click();
  const viewer = page.locator('app-picture-view');
  await expect(viewer.getByText('3 / 16')).toBeVisible();
  await viewer.getByRole('button', { name: 'Delete' }).click();
  await expect(page.getByRole('button', { name: 'Yes, delete' })).toBeVisible();
  await page.keyboard.press('ArrowRight'); // it is asked about this one
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await expect(viewer).toHaveCount(0);
  await expect(tiles).toHaveCount(15);
  await expect(garden).toHaveClass(/segment-button-checked/);
  const left = Object.keys((await clouds.state()).crow.panels[HOME].pictures);
  expect([left.length, left.includes('1013')]).toEqual([59, false]);
});

test('a camera without a clip is asked for one; a panel that is away says so', async ({ page, clouds }) => {
  await openPage(page, 'Cabin', 'Cameras');
  const boathouse = page.locator('.tile', { hasText: 'Boathouse' });
  await expect(boathouse).toContainText('No video yet');
  await boathouse.click();
  await expect(page.getByText('Video requested')).toBeVisible();
  const [serial] = Object.entries<{ cameras: object }>((await clouds.state()).powermanage.panels).find(([, { cameras }]) => '13' in cameras)!;
  await clouds.change({ powermanage: { panels: { [serial]: { connected: false } } } });
  await boathouse.click();
  await expect(page.getByText('Panel is not connected')).toBeVisible();
  await clouds.change({ powermanage: { panels: { [serial]: { connected: true } } } });
  await page.locator('.tile', { hasText: 'Driveway' }).click();
  await expect(page.locator('app-video-play video')).toBeVisible();
});
