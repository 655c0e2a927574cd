import type { Page } from '@playwright/test';
import { expect, openPage, test, type Clouds } from './journey.ts';

const DAY = 24 * 3600_000;

const row = (page: Page, name: string) => page.locator('app-person-row', { hasText: name });
const dialog = (page: Page) => page.locator('ion-modal.show-modal').last();
const membersOf = async (clouds: Clouds, id: string): Promise<{ email: string }[]> => (await clouds.state()).documents[`Systems/${id}`].users;

test('an invitation runs out; inviting again goes on where the app was closed', async ({ page, clouds }) => {
  await openPage(page, 'Cabin', 'Users');
  await expect(row(page, 'kari')).toContainText('Pending');
  await clouds.forward(8 * DAY);
  await expect(row(page, 'kari')).toContainText('Cancelled');
  await row(page, 'kari').getByRole('button', { name: 'Resend invitation' }).last().click();
  await expect.poll(async () => (await membersOf(clouds, 'cabin')).length).toBe(1);
  await page.reload();
  await expect(row(page, 'kari')).toContainText('Pending');
  expect(await membersOf(clouds, 'cabin')).toMatchObject([{ email: 'anna@example.com' }, { email: 'kari@example.com', userSlot: 1, partitions: [0] }]);
});

test('a hub’s owner takes a right away; what the hub did not hear of goes back', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Users');
  await row(page, 'Jonas').getByRole('button').first().click();
  const right = (name: string) => dialog(page).getByRole('switch', { name });
  await clouds.fail({ service: 'hub', drop: true });
  await right('Armed mode change').click();
  await expect(page.locator('ion-toast')).toBeAttached();
  await expect(right('Armed mode change')).toBeChecked();
  await clouds.recover();
  await right('Armed mode change').click();
  await right('Panic').click();
  const rights = async () =>
    Object.values<{ users: Record<string, { permissions: string[] }> }>((await clouds.state()).hub.hubs).flatMap(
      ({ users }) => users['jonas']?.permissions ?? [],
    );
  await expect.poll(rights).not.toContain('PANIC');
  expect(await rights()).not.toContain('DISARM');
  await expect(right('Panic')).not.toBeChecked();
});
