import { click, enterPage, inModal } from '#testing/page';
import { IconSelectorPage } from './icon-selector.page.ts';

it('answers with the name of the icon that was tapped', async () => {
  const closed = vi.fn();
  const page = await enterPage(IconSelectorPage, { providers: [inModal(closed)] });
  await click(page, '[aria-label=ice-cream]');
  expect(closed).toHaveBeenCalledWith('ice-cream');
});
