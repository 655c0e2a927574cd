import { AxeBuilder } from '@axe-core/playwright';
import { expect, openPage, test } from './journey.ts';

const CABIN = 'C4B1N0';

test('an alarm plays what its camera saw', async ({ page }) => {
  await openPage(page, 'Cabin', 'Alarms');
  const alarm = page.locator('app-alarm', { hasText: 'Intrusion' });
  await expect(page.locator('app-alarm', { hasText: 'Leakage' })).toContainText('No alarm video');
  await expect(alarm.getByRole('button')).toBeVisible();
  expect((await new AxeBuilder({ page }).disableRules('meta-viewport').analyze()).violations).toEqual([]);
  await alarm.click();
  const player = page.locator('app-video-play');
  await expect(player.getByRole('heading')).toContainText('INTERIOR FOLLOW · LIVING ROOM');
  await expect.poll(() => player.locator('video').evaluate((video: HTMLVideoElement) => video.readyState > 0 && !video.error)).toBe(true);
});

test('the siren sounds only after a yes', async ({ page, clouds }) => {
  const sirenOn = async () => (await clouds.state()).powermanage.panels[CABIN].sirenOn;
  await openPage(page, 'Cabin', 'Alarms');
  const enable = page.getByRole('button', { name: 'Enable Siren' });
  await enable.click();
  await expect(page.getByRole('alertdialog')).toContainText('The siren can be very loud!');
  await page.getByRole('button', { name: 'No', exact: true }).click();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect((await clouds.requests('powermanage')).filter(({ path }) => path.includes('siren'))).toEqual([]);

  await enable.click();
  await page.getByRole('button', { name: 'YES' }).click();
  await expect(page.getByText('Siren enabled')).toBeVisible();
  expect(await sirenOn()).toBe(true);
  await page.getByRole('button', { name: 'Disable Siren' }).click();
  await expect(page.getByText('Siren disabled')).toBeVisible();
  expect(await sirenOn()).toBe(false);
});

test('what is wrong is shown though a part can’t be read, and nothing says that all is well', async ({ page, clouds }) => {
  await clouds.fail({ service: 'crow', match: 'keypads', status: 500, times: 1 });
  await openPage(page, 'Home', 'Troubles');
  const troubles = page.locator('app-troubles');
  await expect(troubles.getByRole('alert')).toContainText('Something went wrong');
  await expect(troubles.locator('ion-item')).toContainText(['Mains power lost', 'Terrace door', 'Workshop corner']);
  await expect(troubles.locator('.is-disarmed')).toHaveCount(0);
  expect((await new AxeBuilder({ page }).disableRules('meta-viewport').analyze()).violations).toEqual([]);
  await troubles.getByRole('button', { name: 'Retry' }).click();
  await expect(troubles.locator('ion-item', { hasText: 'Garage keypad' })).toBeVisible();
  await expect(troubles.getByRole('alert')).toHaveCount(0);

  await troubles.getByRole('button', { name: 'Reset troubles' }).click();
  await expect(troubles).not.toContainText('Mains power lost');
  await expect(troubles).toContainText('Garage keypad');
  await expect(troubles.getByRole('button', { name: 'Reset troubles' })).toHaveCount(0);
});
