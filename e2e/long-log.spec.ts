import { expect, openPage, test } from './journey.ts';

test.use({ trace: 'off' }); // its pictures take longer than the frames that are measured

test('a log of 500 events scrolls smoothly', async ({ page }) => {
  await openPage(page, 'Cabin', 'Events');
  await expect(page.locator('app-events li')).toHaveCount(500);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' }); // whatever else the machine does
  const work = async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  const before = await work();
  const frames = await page.locator('app-events ion-content').evaluate(async content => {
    const list = await (content as unknown as { getScrollElement(): Promise<HTMLElement> }).getScrollElement();
    let count = 0;
    for (; list.scrollTop + list.clientHeight < list.scrollHeight - 1; count++) {
      list.scrollTop += 100;
      await new Promise(requestAnimationFrame);
    }
    return count;
  });
  expect(frames).toBeGreaterThan(200);
  // A frame has 16 ms. Rows that are laid out only when they come into view need 13 of them.
  expect((await work()) - before).toBeLessThan(frames * 9);
});
