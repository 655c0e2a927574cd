import type { Locator, Page } from '@playwright/test';
import { expect, openPage, signIn, test } from './journey.ts';

test.use({ viewport: { width: 320, height: 640 } });

const open = async (page: Page, system: string) => {
  await page.locator('app-panel-card', { hasText: system }).getByRole('button').click();
  await expect(page.locator('.state-line')).toBeVisible();
};

/** The area of its text on the screen. Not "whole" when something cuts it. */
const textOf = (target: Locator) =>
  target.evaluate(element => {
    const range = document.createRange();
    range.selectNodeContents(element);
    const { left, right, top, bottom } = range.getBoundingClientRect();
    let isWhole = left >= 0 && right <= innerWidth && top >= 0 && bottom <= innerHeight;
    for (let around: Element | null = element; around; around = around.assignedSlot ?? around.parentElement ?? (around.getRootNode() as ShadowRoot).host) {
      const frame = around.getBoundingClientRect();
      if (getComputedStyle(around).overflowX !== 'visible') isWhole &&= left >= frame.left - 1 && right <= frame.right + 1;
    }
    return { isWhole, left, right, top, bottom };
  });

test('with large Hungarian texts on a small phone nothing that matters is cut, and an arming can be called off', async ({ page, clouds }) => {
  await signIn(page);
  await page.addInitScript(() => document.addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '130%')));
  await page.evaluate(() => localStorage.setItem('app.lang', '"hu"'));
  await clouds.fail({ service: 'crow', match: 'GET', status: 500 });
  await page.reload();
  await expect(page.getByText('Néhány központját nem sikerült betölteni.')).toBeInViewport({ ratio: 1 });
  const title = page.locator('.title:visible');
  expect(await textOf(title)).toMatchObject({ isWhole: true });
  await clouds.recover();
  await page.getByRole('button', { name: 'Újra' }).click();

  await open(page, 'Home');
  const control = page.url();
  await page.goto(control.replace('control', 'options/manage-invitations'));
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'));
  expect(await textOf(page.locator('app-address', { hasText: 'jonas' }))).toMatchObject({ isWhole: true });
  for (const [path, name] of Object.entries({ users: 'Felhasználók', keypads: 'Billentyűzetek', options: 'Beállítások', control: 'Vezérlés' })) {
    await page.goto(control.replace('control', path));
    await expect(title).toHaveText(name);
    expect(await textOf(title), name).toMatchObject({ isWhole: true });
  }

  const labels = await Promise.all((await page.locator('.arm-circle .caps').all()).slice(0, 3).map(textOf));
  expect(labels.map(({ isWhole }) => isWhole)).toEqual([true, true, true]);
  const meet = labels.flatMap((a, index) => labels.slice(index + 1).map(b => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom));
  expect(meet).toEqual([false, false, false]);

  await page.getByRole('button', { name: 'Élesítés' }).hover();
  await page.mouse.down();
  await page.waitForTimeout(900);
  await page.mouse.up();
  const abort = page.locator('.exit-delay ion-button');
  await expect(abort).toBeInViewport({ ratio: 1 });
  await abort.click();
  await expect(page.locator('.state-line')).toContainText('Hatástalanítva');
});

test('the button of a lost device keeps its words whole', async ({ page }) => {
  await openPage(page, 'Flat', 'Devices');
  expect((await page.getByRole('button', { name: 'Unpair device' }).first().boundingBox())!.height).toBeLessThan(80);
});

test('a small phone’s keyboard leaves the field in view', async ({ page }) => {
  await openPage(page, 'Home', 'Users');
  await page.evaluate(() => (document.documentElement.style.fontSize = '150%'));
  await page.getByRole('button', { name: 'Invite user' }).click();
  const field = page.locator('ion-modal input').first();
  const save = page.locator('ion-modal app-form-footer').getByRole('button').last();
  await field.click();
  await page.setViewportSize({ width: 320, height: 300 });
  await expect(field).toBeInViewport({ ratio: 1 });
  await expect(save).not.toBeInViewport();
  await field.blur();
  await expect(save).toBeInViewport({ ratio: 1 });
});

test('what is read later doesn’t move what stands there', async ({ page, clouds }) => {
  await signIn(page);
  await open(page, 'Flat');
  await clouds.fail({ delay: 300 });
  await page.addInitScript(() => {
    new PerformanceObserver(list => {
      for (const { value } of list.getEntries() as (PerformanceEntry & { value: number })[])
        document.body.dataset['shift'] = String(Number(document.body.dataset['shift'] ?? 0) + value);
    }).observe({ type: 'layout-shift', buffered: true });
  });
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Home automation' })).toBeAttached(); // the last card
  await page.waitForTimeout(500);
  expect(Number(await page.locator('body').getAttribute('data-shift'))).toBeLessThan(0.05);
});
