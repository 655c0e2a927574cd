import { expect, openPage, test } from './journey.ts';

/** As a PowerManage panel says them; the names that people gave its devices stay. */
const ENGLISH = /exit entry|perimeter|interior|outdoor|\bflood\b|proximity tag|power link|keyfob \||living room ·|· bathroom/i;

test('the words of a panel are Hungarian, too', async ({ page }) => {
  await openPage(page, 'Cabin', 'Alarms');
  await page.evaluate(() => Object.assign(localStorage, { 'app.lang': '"hu"' }));
  await page.reload();
  const content = page.getByRole('main').last(); // the page before may still be sliding out
  await expect(content).toContainText('BELSŐ KÖVETŐ · NAPPALI');
  await expect(content).toContainText('Behatolás');
  expect(await content.innerText()).not.toMatch(ENGLISH);

  await page.getByRole('banner').getByRole('button', { name: 'menü' }).click();
  await page.getByRole('navigation').getByRole('link', { name: 'Eszközök', exact: true }).click();
  await expect(content).toContainText(/1\s\|\sKi- és belépési 1\s\|\sBejárat/);
  await expect(content).toContainText('21,5 °C');
  expect(await content.innerText()).not.toMatch(ENGLISH);
});
