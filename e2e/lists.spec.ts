import type { Page } from '@playwright/test';
import { expect, openPage, passArrival, signIn, test } from './journey.ts';

async function openFromMenu(page: Page, entry: string): Promise<void> {
  await page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
  await page.getByRole('navigation').getByRole('link', { name: entry, exact: true }).click();
}

/** The backend's SDK tries again and again, each time a little later. */
const passUntil = (page: Page, check: () => Promise<void>) =>
  expect(async () => {
    await page.clock.runFor(3000);
    await check();
  }).toPass({ timeout: 20_000 });

const NONE = /No (events|alarms|troubles|sensor|zone|device)/;

for (const { service, system, pages } of [
  { service: 'crow', system: 'Home', pages: { Events: 'li', Zones: 'ion-card', Sensors: 'canvas', Troubles: 'ion-item' } },
  { service: 'powermanage', system: 'Cabin', pages: { Events: 'li', Devices: 'ion-card', Sensors: 'canvas', Troubles: 'ion-item', Alarms: 'app-alarm' } },
  { service: 'hub', system: 'Flat', pages: { Events: 'li', Devices: 'app-hub-device' } },
]) {
  test(`${system}: no page says "none", or waits for ever, when its cloud is stopped, slow or answers nonsense`, async ({ page, clouds }) => {
    test.slow(); // every page goes through every failure
    await page.clock.install();
    await openPage(page, system, Object.keys(pages)[0]!);
    for (const [entry, row] of Object.entries(pages)) {
      const content = page.locator('ion-router-outlet .ion-page:not(.ion-page-hidden) .page-body').last();
      await openFromMenu(page, entry);
      await expect(content.locator(row).first()).toBeVisible();
      await clouds.fail({ service, drop: true });
      await page.reload();
      const failure = content.getByRole('alert');
      const retry = failure.getByRole('button', { name: 'Retry' });
      const expectFailure = async () => {
        await expect(failure).toBeVisible();
        await expect(content.locator('ion-spinner')).toHaveCount(0);
        await expect(content).not.toContainText(NONE);
      };
      await expectFailure();
      await passArrival(page); // from then on, the page asks a silent cloud only once
      await expectFailure();

      await clouds.recover();
      await clouds.fail({ service, status: 200, body: {} });
      await retry.click();
      await expectFailure();

      await clouds.recover();
      await clouds.fail({ service, delay: 600_000 });
      await retry.click();
      await expect(content.locator('ion-spinner')).toBeVisible();
      await page.clock.fastForward(31_000);
      await expectFailure();

      await clouds.recover();
      await retry.click();
      await expect(content.locator(row).first()).toBeVisible();
      await expect(failure).toHaveCount(0);
      await page.clock.fastForward(31_000); // what else was asked while the cloud was silent ends, too
    }
  });
}

test('the list of systems without the back office: a failure, later an old list, and both heal by themselves', async ({ page, clouds }) => {
  const cabin = page.locator('app-panel-card', { hasText: 'Cabin' });
  const notice = page.locator('app-load-failed');
  await page.clock.install();
  await signIn(page);
  await expect(cabin).toBeVisible();
  await clouds.fail({ service: 'documents', drop: true });
  await page.reload();
  await passUntil(page, () => expect(notice).toContainText('Some of your panels could not be loaded', { timeout: 100 }));
  await expect(cabin).toHaveCount(0);
  await expect(page.locator('app-panel-card', { hasText: 'Home' })).toBeVisible();
  await clouds.recover();
  await notice.getByRole('button', { name: 'Retry' }).click();
  await expect(cabin).toBeVisible();
  await expect(notice).toHaveCount(0);

  await clouds.fail({ service: 'documents', drop: true });
  await passUntil(page, () => expect(notice).toContainText('Not up to date', { timeout: 100 }));
  await expect(cabin).toBeVisible();
  await clouds.change({ documents: { 'Systems/cabin': { contractState: 'Terminated' } } });
  await clouds.recover();
  await passUntil(page, () => expect(cabin).toContainText('DEACTIVATED', { timeout: 100 }));
  await expect(notice).toHaveCount(0);
});
