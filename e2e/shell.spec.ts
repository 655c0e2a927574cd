import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, signIn, test } from './journey.ts';

const LAKE_HOUSE = 'Lake-house (old) 50% #2/B';

async function openSystem(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name }).click();
  await page.waitForURL('**/control');
}

const menuOf = (page: Page) => page.getByRole('navigation');
const openMenu = (page: Page) => page.getByRole('banner').getByRole('button', { name: 'menu' }).click();
/** What a phone sends when its back key is pressed. Later, because the page may go with it. */
const pressBackKey = (page: Page) => page.evaluate(() => void setTimeout(() => document.dispatchEvent(new Event('backbutton'))));

test('the menu stands beside the pages of a wide screen, slides in on others, and shows the messages of a new customer', async ({ page, clouds }) => {
  await signIn(page, 'jonas@example.com');
  await openSystem(page, 'Home');
  await page.setViewportSize({ width: 992, height: 800 });
  const menu = menuOf(page);
  await expect(menu.getByRole('link', { name: 'Control' })).toHaveAttribute('aria-current', 'page');
  await expect(page.getByRole('banner')).toBeHidden();

  await page.setViewportSize({ width: 991, height: 800 });
  await expect(menu).toBeHidden();
  await openMenu(page);
  await expect(menu.getByRole('link', { name: 'Users' })).toBeVisible();
  await expect(menu.getByRole('link', { name: 'Messages' })).toBeHidden();
  await clouds.change({ documents: { 'Customers/jonas': { id: 'jonas', cEmail: 'jonas@example.com' } } });
  await menu.getByRole('link', { name: 'Messages' }).click();
  await expect(menu).toBeHidden();
  await expect(page.getByRole('banner')).toContainText('Messages');
  await expect(page).toHaveURL(/\/messages$/);

  await page.setViewportSize({ width: 992, height: 400 });
  await expect(menu.getByRole('link', { name: 'Messages' })).toBeInViewport({ ratio: 1 });
  await expect(menu.getByRole('link', { name: 'Control' })).not.toBeInViewport();
});

test('a name with every awkward character opens, survives a reload and is shown whole', async ({ page }) => {
  await signIn(page);
  await openSystem(page, LAKE_HOUSE);
  await page.reload();
  await openMenu(page);
  await expect(menuOf(page)).toContainText(LAKE_HOUSE);
  await menuOf(page).getByRole('link', { name: 'Zones' }).click();
  await expect(page.getByRole('banner')).toContainText('Zones');
  await page.goto(page.url().replace(/zones$/, 'a-page-that-has-gone'));
  await expect(page.getByRole('banner')).toContainText('Control');
});

test('who reloads a home behind a slow cloud sees that it is coming', async ({ page, clouds }) => {
  await signIn(page);
  await openSystem(page, 'Cabin');
  await clouds.fail({ delay: 3000 });
  await page.reload();
  const ring = () => page.locator('ion-router-outlet').evaluateAll(outlets => outlets.map(outlet => getComputedStyle(outlet, '::before').content));
  await expect.poll(ring).toEqual(['""']);
  await clouds.recover();
  await expect(page.locator('.state-line')).toBeVisible();
  expect(await ring()).toEqual(['none', 'none']);
});

test('the address of a page that only other vendors have leads to the control page', async ({ page }) => {
  await signIn(page);
  await openSystem(page, 'Flat');
  for (const name of ['alarms', 'troubles']) {
    await page.goto(page.url().replace(/control$/, name));
    await page.waitForURL('**/control');
  }
  await expect(page.locator('.state-line')).toBeVisible();
});

test('a logout is told once, keeps language and theme, and nothing leads back', async ({ page }) => {
  await page.goto('/');
  await page.evaluate(() => Object.assign(localStorage, { 'app.darkTheme': 'true' }));
  await signIn(page);
  await page.goto('/add-panel'); // stays in the browser's history
  await page.goto('/start-panel');
  await openSystem(page, 'Cabin');
  await openMenu(page);
  await page.evaluate(() => {
    const toasts: string[] = [];
    new MutationObserver(changes => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes) if (node.nodeName === 'ION-TOAST') toasts.push((node as Element & { message: string }).message);
    }).observe(document.body, { childList: true, subtree: true });
    Object.assign(window, { toasts });
  });
  await menuOf(page).getByRole('button', { name: 'Logout' }).click();
  await page.waitForURL('**/login');
  await expect(page.getByText('Successfully logged out')).toBeVisible();
  await expect(page.getByText('Successfully logged out')).toBeHidden();
  expect(await page.evaluate(() => (window as unknown as { toasts: string[] }).toasts)).toEqual(['Successfully logged out']);
  expect(
    await page.evaluate(() =>
      Object.keys(localStorage)
        .filter(key => key.startsWith('app.'))
        .sort(),
    ),
  ).toEqual(['app.darkTheme', 'app.lang']);
  await expect(page.locator('body')).toHaveClass(/darkTheme/);
  await pressBackKey(page);
  await expect(page.getByLabel('E-mail')).toBeVisible();
  await expect(page).toHaveURL(/\/login$/);
});

test('a logout asks before something typed is lost, as the menu’s other entries do', async ({ page }) => {
  await signIn(page);
  await openSystem(page, 'Home');
  await page.goto(`${page.url().replace(/control$/, '')}options/notifications`);
  await page.locator('ion-checkbox:visible').nth(2).click();
  await openMenu(page);
  await menuOf(page).getByText('Logout').click();
  const question = page.locator('ion-alert', { hasText: 'Leave without saving?' });
  await question.getByRole('button', { name: 'No' }).click();
  await expect(page).toHaveURL(/notifications$/);
  await menuOf(page).getByText('Logout').click();
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(page).toHaveURL(/login$/);
});

test('a system whose contract ends closes, whichever of its pages is open', async ({ page, clouds }) => {
  await signIn(page);
  await openSystem(page, 'Home');
  await openMenu(page);
  await menuOf(page).getByRole('link', { name: 'Events' }).click();
  await clouds.change({ documents: { 'Systems/home': { contractState: 'Terminated' } } });
  await expect(page.getByText('The panel (001D94061A01) is deactivated.')).toBeVisible();
  await expect(page).toHaveURL(/\/start-panel$/);
});

test('the back key closes a modal, and leaves the page only when none is open', async ({ page }) => {
  await page.goto('/login');
  await page.goto('/registration');
  await page.getByLabel('First name').fill('Nora');
  await page.getByText('Privacy policy').click();
  await expect(page.locator('ion-modal')).toBeVisible();
  await pressBackKey(page);
  await expect(page.locator('ion-modal')).toBeHidden();
  await expect(page.getByLabel('First name')).toHaveValue('Nora');
  await pressBackKey(page);
  await expect(page).toHaveURL(/\/login$/);
});

test('a part of the app that doesn’t load is told, and comes where it was wanted', async ({ page }) => {
  await signIn(page);
  await openSystem(page, 'Home');
  const picture = page.locator('app-last-picture-card').getByRole('button');
  await expect(picture).toBeVisible();
  const parts = /chunk-[^/]*\.js$/;
  await page.route(parts, route => route.abort());
  const question = page.getByRole('dialog');
  await picture.click();
  await expect(question).toContainText('could not be loaded');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await openMenu(page);
  await menuOf(page).getByRole('link', { name: 'Events' }).click();
  await expect(question).toContainText('could not be loaded');
  expect((await new AxeBuilder({ page }).include('dialog').analyze()).violations).toEqual([]);
  await page.unroute(parts);
  await question.getByRole('button', { name: 'Retry' }).click();
  await expect(page).toHaveURL(/\/events$/);
  await expect(page.locator('app-event-row').first()).toBeVisible();
});

test('a part that nobody has asked for and that doesn’t load covers nothing', async ({ page }) => {
  let isMissing = false;
  await page.route(/chunk-[^/]*\.js$/, async route => {
    const response = await route.fetch();
    if (!(await response.text()).includes('keepFocus')) return route.fulfill({ response });
    isMissing = true;
    await route.abort();
  });
  await page.goto('/');
  await expect.poll(() => isMissing).toBe(true);
  await page.waitForTimeout(500); // a question would have come by then
  await expect(page.getByRole('dialog')).toBeHidden();
  await page.unrouteAll({ behavior: 'ignoreErrors' }); // the app goes on loading its parts
});

for (const theme of ['light', 'dark']) {
  test(`every screen can be used by everybody in the ${theme} theme`, async ({ page }) => {
    test.slow();
    const check = async (screen: string, text: string) => {
      await expect(page.getByText(text).last()).toBeVisible();
      // Zooming is switched off on purpose.
      const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
      expect.soft(violations.map(({ id, nodes }) => `${screen}: ${id}: ${nodes.map(({ html }) => html).join(' | ')}`)).toEqual([]);
    };
    await page.goto('/');
    await page.evaluate(dark => Object.assign(localStorage, { 'app.darkTheme': dark }), String(theme === 'dark'));
    await check('login', 'Sign in');
    await page.goto('/registration');
    await check('registration', 'Sign up');
    await page.goto('/terms-and-conditions');
    await check('terms-and-conditions', 'Privacy policy');
    await signIn(page);
    await check('start-panel', LAKE_HOUSE);
    await openSystem(page, LAKE_HOUSE);
    await check('control', 'Control');
    await openMenu(page);
    await check('menu', 'Logout');
    await page.setViewportSize({ width: 1280, height: 800 });
    await check('wide', 'Logout');
    await page.goto(page.url().replace(/control$/, 'options'));
    await check('options', 'System settings');
    await page.goto('/start-profile');
    await check('start-profile', 'Profile');
  });
}
