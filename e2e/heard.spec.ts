// What people hear who use a screen reader.
import type { Page } from '@playwright/test';
import { circle, expect, hold, signIn, test, toast } from './journey.ts';

const HOME = '001D94061A01';

/** In the page: keeps what a screen reader reads of the live regions. One that comes together with its text is mostly not read. */
function listen(): void {
  const heard: string[] = [];
  Object.assign(globalThis, { heard });
  const textOf = (region: Element) => {
    const copy = region.cloneNode(true) as Element;
    for (const part of copy.querySelectorAll('[aria-hidden=true]')) part.remove();
    return copy.textContent.trim();
  };
  const observer = new MutationObserver(changes => {
    const whole = new Set<Element>();
    for (const { target, addedNodes } of changes) {
      const region = (target instanceof Element ? target : target.parentElement)?.closest('[aria-live], [role=status], [role=alert]');
      if (!region || region.ariaLive === 'off') continue;
      if (region.role) whole.add(region);
      else for (const line of addedNodes) heard.push(line.textContent!);
    }
    heard.push(...[...whole].map(textOf).filter(Boolean));
  });
  const follow = (root: Node) => observer.observe(root, { childList: true, characterData: true, subtree: true });
  follow(document);
  const attach = Element.prototype.attachShadow;
  Element.prototype.attachShadow = function (options) {
    const root = attach.call(this, options);
    follow(root);
    return root;
  };
}
/** Since it was asked before, and until no message stands there any more. */
async function heard(page: Page): Promise<string[]> {
  await expect(page.locator('ion-toast')).toHaveCount(0);
  return page.evaluate(() => (globalThis as unknown as { heard: string[] }).heard.splice(0));
}

test('each fact is heard once: an order, a home that its cloud has lost, and many messages in a row', async ({ newDevice, clouds }) => {
  const page = await newDevice('phone');
  await page.addInitScript(listen);
  await signIn(page);
  await page.locator('app-panel-card', { hasText: 'Home' }).getByRole('button').click();
  const state = page.locator('.state-line');
  await expect(state).toContainText('Disarmed');
  expect(await heard(page)).toEqual(['Disarmed']);

  await hold(page, 'Arm');
  await toast(page, 'Area is armed');
  expect(await heard(page)).toEqual([expect.stringMatching(/^Arming \(House\): \ds left$/), 'Armed']);
  await circle(page, 'Disarm').click();
  await expect(state).toContainText('Disarmed');
  expect(await heard(page)).toEqual(['Disarmed']);

  const comeBack = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await clouds.change({ crow: { panels: { [HOME]: { state: 'OFFLINE' } } } });
  await comeBack();
  await expect(state).toContainText('Panel is not connected');
  expect(await heard(page)).toEqual(['Disarmed. Panel is not connected']);
  await clouds.change({ crow: { panels: { [HOME]: { state: 'ONLINE' } } } });
  await expect(state).not.toContainText('Panel is not connected');
  await page.route(`**/panels/${HOME}/`, route => route.fulfill({ status: 503 }));
  await comeBack();
  await expect(state).toContainText('Not up to date');
  expect(await heard(page)).toEqual(['Disarmed', expect.stringMatching(/^Disarmed\. Not up to date\. Last read: \d/)]);
  await page.unroute(`**/panels/${HOME}/`);
  await expect(state).not.toContainText('Not up to date');

  const news = ['Fire', 'Flood', 'Panic', 'Burglary', 'Front door opened', 'Low battery'];
  for (const info of news) await clouds.push({ panel: HOME, group: 'alarm', info });
  await toast(page, 'Low battery');
  expect(await heard(page)).toEqual(['Disarmed', ...news]);
});
