// Somebody on the way answers in place of the backend, or nobody does.
import { choose, expect, openPage, test, toast } from './journey.ts';

const PAGE = '<!doctype html><title>Sign in to the Wi-Fi</title>';
const BAD_ANSWERS = [{ status: 502, body: PAGE }, { status: 503, body: PAGE }, { status: 502, body: '' }, { status: 200, body: PAGE }, { delay: 600_000 }];

for (const step of [':batchGet', ':commit']) {
  test(`after a bad answer at ${step} an alert for help still arrives by itself, and every page reads again`, async ({ context, page, clouds }) => {
    const alerts = async () => {
      const { documents } = await clouds.state();
      return Object.keys(documents).filter(path => path.startsWith('ChatMessages/') && documents[path].type === 'alert').length;
    };
    await context.grantPermissions(['geolocation']);
    await context.setGeolocation({ latitude: 59.9127, longitude: 10.7461 });
    await context.clock.install();
    await openPage(page, 'Home', 'Zadazo Ra Zeru');
    await page.getByRole('button', { name: 'OK' }).click();

    for (const [number, answer] of BAD_ANSWERS.entries()) {
      await expect(page.getByText('Home · ')).toBeVisible();
      await clouds.fail({ service: 'documents', match: step, times: 1, ...answer });
      const isBad = page.waitForRequest(request => request.url().includes(step));
      await page.getByRole('button', { name: 'Send alert!' }).click();
      await isBad;
      if (answer.delay) await context.clock.runFor(18_000);
      await toast(page, 'Alert sent!');
      expect(await alerts()).toBe(number + 1);

      await choose(page, 'Options');
      await page.locator('app-options').getByRole('button', { name: 'Home automation' }).click();
      await expect(page.getByText('You have no home automation yet')).toBeVisible();
      await choose(page, 'Zadazo Ra Zeru');
    }
  });
}
