// Lists stand before the last detail has come, and say of what is missing that nobody knows it yet.
import type { Page } from '@playwright/test';
import { choose, expect, openPage, test } from './journey.ts';

const UNKNOWN = 'State not known yet';

/** The answer to these requests waits until the returned function is called. */
async function holdBack(page: Page, isHeld: (request: string) => boolean): Promise<() => void> {
  let release = (): void => undefined;
  const isFree = new Promise<void>(resolve => (release = resolve));
  await page.route('**', async route => {
    const request = route.request();
    if (isHeld(`${request.url()} ${request.postData() ?? ''}`)) await isFree;
    await route.fallback();
  });
  return release;
}

test('all devices, rooms and keypads of a hub stand while one of them is silent; what nobody knows can’t be switched', async ({ page }) => {
  await openPage(page, 'Flat', 'Events');
  const LAMP = '30A1C007';
  const KEYPAD = '30A1C003';
  const release = await holdBack(page, request => [LAMP, KEYPAD].some(id => request.includes(`devices/${id}`)));
  await choose(page, 'Devices');
  const device = (name: string) => page.locator('app-hub-device', { hasText: name });
  await expect(page.locator('app-hub-device')).toHaveCount(20); // keypads have a page of their own
  await expect(device('Coffee machine').getByRole('switch')).toBeVisible();
  await expect(page.getByText(UNKNOWN)).toHaveCount(1);
  await expect(device('Floor lamp')).toContainText(UNKNOWN);
  await expect(device('Floor lamp').getByRole('switch')).toHaveCount(0);

  await choose(page, 'Keypads');
  await expect(page.locator('ion-item', { hasText: 'Keypad by the door' })).toContainText(UNKNOWN);
  await choose(page, 'Rooms');
  const room = (name: string) => page.locator('.tile', { hasText: name });
  await expect(room('Kitchen')).toContainText('°C');
  await expect(room('Living room').getByRole('img', { name: UNKNOWN })).toBeVisible();
  await expect(room('Living room')).not.toContainText('°C');
  release();
  await expect(room('Living room')).toContainText('°C');
  await expect(page.getByRole('img', { name: UNKNOWN })).toHaveCount(0);
});

test('each sensor of a panel stands as soon as it has answered', async ({ page }) => {
  let asked = 0;
  const release = await holdBack(page, request => request.includes('/measurements/') && ++asked > 1);
  await openPage(page, 'Home', 'Control');
  const sensors = page.locator('app-sensors-card .chip');
  await expect(sensors.first()).toContainText('°C');
  const before = await sensors.count();
  release();
  await expect.poll(() => sensors.count()).toBeGreaterThan(before);
});
