// What journeys through the pages of a system's people share.
import type { Page } from '@playwright/test';
import type { Clouds } from './journey.ts';

export const row = (page: Page, name: string) => page.locator('app-person-row', { hasText: name });
export const open = (page: Page, name: string) => row(page, name).locator('h3').first().click();
export const dialog = (page: Page) => page.locator('ion-modal.show-modal').last();
export const button = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true });
export const tick = (page: Page, name: string) => dialog(page).getByRole('checkbox', { name, exact: true }).click();

export const systemOf = async (clouds: Clouds, id: string): Promise<{ users: { email: string }[]; activeUsers: string[] }> =>
  (await clouds.state()).documents[`Systems/${id}`];

export async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(fields))
    await dialog(page)
      .locator(name === 'email' ? 'app-email-field input' : `[formControlName=${name}] input`)
      .fill(value);
}

export async function inviteToHub(page: Page, what: string, email: string): Promise<void> {
  await page.getByRole('button', { name: what }).click();
  await page.getByRole('alertdialog').getByRole('textbox').fill(email);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Send' }).click();
}
