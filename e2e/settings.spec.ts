import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { choose, expect, openPage, test } from './journey.ts';

const HOME = '001D94061A01';

async function openSettings(page: Page, system: string): Promise<void> {
  await openPage(page, system, 'Options');
  await page.getByRole('button', { name: 'System settings' }).click();
  await expect(page.getByRole('heading', { name: 'System settings' })).toBeVisible();
}

async function expectAccessible(page: Page): Promise<void> {
  const { violations } = await new AxeBuilder({ page }).disableRules('meta-viewport').analyze();
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join(' | ')}`)).toEqual([]);
}

test('an installer is let in; a refusal changes nothing; of the emergency numbers only the own one changes', async ({ page, clouds }) => {
  await openSettings(page, 'Home');
  await expect(page.getByText('00:1D:94:06:1A:01')).toBeVisible();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
  await expectAccessible(page);

  const installer = page.getByRole('switch', { name: 'Installer access' });
  await installer.click();
  await expect(page.getByText('Allowed until')).toBeVisible();
  const until = await page.getByText('Allowed until').textContent();
  await clouds.fail({ service: 'crow', match: 'DELETE', status: 500, times: 1 });
  await installer.click();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(installer).toBeChecked();
  await expect(page.getByText('Allowed until')).toHaveText(until!);

  await page.getByRole('button', { name: 'Emergency phones' }).click();
  await page.getByRole('button', { name: '+47 900 00 102' }).first().click();
  await expectAccessible(page);
  await clouds.change({ crow: { panels: { [HOME]: { phone: ['+47 900 00 101', '+47 900 00 102', '', '', '+4790000105', ''] } } } });
  await page.getByLabel('Phone number').fill('112');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Emergency phone number changed')).toBeVisible();
  await expect(page.getByRole('button', { name: '2 112' })).toBeVisible();
  expect((await clouds.state()).crow.panels[HOME].phone).toEqual(['+47 900 00 101', '112', '', '', '+4790000105', '']);
});

test('a panel is renamed with its code, and deleted though the answer is lost', async ({ page, clouds }) => {
  await openSettings(page, 'Home');
  await page.getByRole('button', { name: 'Update panel name' }).click();
  const modal = page.locator('ion-modal');
  await modal.getByLabel('Panel name').fill('Villa');
  await modal.getByLabel('User code').fill('12345');
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByText('User code is wrong')).toBeVisible();
  await modal.getByLabel('User code').fill('1234');
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByRole('heading', { name: 'Villa' })).toBeVisible();
  const { users } = (await clouds.state()).documents['Systems/home'];
  expect(users.filter(({ panelName }: { panelName: string }) => panelName === 'Villa')).toHaveLength(1);

  await page.getByRole('button', { name: 'Delete' }).click();
  await clouds.fail({ service: 'crow', match: 'DELETE', drop: true, delay: 300, times: 1 });
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect(page).toHaveURL(/start-panel/);
  await expect(page.locator('app-panel-card', { hasText: 'Cabin' })).toBeVisible();
  await expect(page.locator('app-panel-card', { hasText: 'Villa' })).toHaveCount(0);
});

test('another language: the app starts anew in it', async ({ page }) => {
  await openPage(page, 'Home', 'Options');
  await page.getByRole('button', { name: 'Change language' }).click();
  await page.getByRole('radio', { name: 'Norwegian' }).click();
  await expect(page.getByRole('button', { name: 'Systeminnstillinger' })).toBeVisible();
});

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
