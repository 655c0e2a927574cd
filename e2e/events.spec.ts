/*
 * These tests read the event lists of a panel and of a hub, and answer a request for access.
 * Expected rows come from the simulated hub's own log where there is one to compare with, so
 * paging is checked against the full data.
 */
import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, openPage, test } from './journey.ts';

const FLAT = '00F1A701';

const rows = (page: Page) => page.locator('app-events li');
const search = (page: Page, text: string) => page.locator('app-events').getByRole('searchbox').fill(text);

test('the newest events of a Crow panel can be searched without accents', async ({ page }) => {
  await openPage(page, 'Home', 'Events');
  await expect(page.getByText('Last 70 event')).toBeVisible();
  await expect(rows(page)).toHaveCount(70);
  await expect(page.getByRole('button', { name: 'Show more' })).toHaveCount(0);
  // The accessibility check runs once the rows are there, so it covers the filled list. The rule
  // on the viewport tag is left out.
  expect((await new AxeBuilder({ page }).disableRules('meta-viewport').analyze()).violations).toEqual([]);

  await search(page, 'cafe');
  // `allTextContents` does not wait, so this text has to appear first; otherwise rows from before
  // the search could be read.
  await expect(page.getByText(/Last searched \d+ event/)).toBeVisible();
  for (const row of await rows(page).allTextContents()) expect(row).toContain('Café');
  await search(page, 'elephant');
  // The notice is also the way back: pressing it clears the search field and brings all 70 rows
  // back.
  await page.getByRole('button', { name: 'No result' }).click();
  await expect(rows(page)).toHaveCount(70);
  await expect(page.locator('app-events').getByRole('searchbox')).toHaveValue('');
});

test('the log of a hub comes page by page, without gap or repeat, also after a failure', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Events');
  await expect(rows(page)).toHaveCount(20);
  const more = page.getByRole('button', { name: 'Show more' });
  // Only one request for page 2 fails. The next click must ask for that same page again, as
  // skipping to page 3 would leave a gap.
  await clouds.fail({ service: 'hub', match: 'logs?page=2', status: 500, times: 1 });
  await more.click();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await expect(rows(page)).toHaveCount(20);

  const log = Object.values<{ timestamp: number }>((await clouds.state()).hub.hubs[FLAT].logs);
  // With 45 entries the count runs through 40 and 60, expecting 40 and then 45 rows. With exactly
  // 40 it stops after one click, and the button must be gone by then.
  for (let count = 40; count < log.length + 20; count += 20) {
    await more.click();
    await expect(rows(page)).toHaveCount(Math.min(count, log.length));
  }
  await expect(more).toHaveCount(0);
  const clock = (timestamp: number) => new Date(timestamp).toLocaleTimeString('en-GB', { timeZone: 'Europe/Oslo' });
  const times = log.map(({ timestamp }) => timestamp).sort((a, b) => b - a);
  // Compares the whole list in order, newest first, by the leading "14:05:09" part of each row in
  // Oslo time.
  expect((await rows(page).locator('p').allTextContents()).map(time => time.slice(0, 8))).toEqual(times.map(clock));
});

test('an installer who asks for access is answered once', async ({ page, clouds }) => {
  await openPage(page, 'Flat', 'Events');
  const request = page.getByRole('button', { name: 'Request' });
  await request.click();
  await expect(page.getByRole('alertdialog')).toContainText('Even Dahl');
  await page.getByRole('button', { name: 'YES' }).click();
  await expect(page.getByText('Request allowed')).toBeVisible();
  expect((await clouds.state()).hub.hubs[FLAT].accessRequest).toBeNull();
  // Waits until the first message has gone, so that the second click is judged by its own answer.
  await expect(page.getByText('Request allowed')).toHaveCount(0);
  await request.click();
  await expect(page.getByText('Request handled already')).toBeVisible();
});
