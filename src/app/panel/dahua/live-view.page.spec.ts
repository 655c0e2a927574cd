import { enterPage, find, inModal, settle } from '#testing/page';
import { LiveViewPage } from './live-view.page.ts';

const isEnded = (page: HTMLElement) => page.textContent.includes('The live picture has stopped.');

/** A camera that shows one picture and then falls silent, while the connection stays. Collects who watches. */
const silent = (watching: AbortSignal[]) =>
  async function* (signal: AbortSignal) {
    watching.push(signal);
    yield new Blob();
    await new Promise(() => undefined);
  };

beforeEach(() => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 0, height: 0, close: () => undefined }));
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage: () => undefined } as never);
});

it('never leaves an old picture standing as if it were live', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const watching: AbortSignal[] = [];
  const page = await enterPage(LiveViewPage, { providers: [inModal(vi.fn())], inputs: { heading: 'Door', watch: silent(watching) } });
  await settle();
  expect([find(page, 'canvas').className, isEnded(page)]).toEqual(['', false]);
  await vi.advanceTimersByTimeAsync(5000);
  await settle();
  expect([find(page, 'canvas').className, isEnded(page), watching[0]!.aborted]).toEqual(['hidden', true, true]);
});

it('watches nothing while the app is away', async () => {
  const watching: AbortSignal[] = [];
  await enterPage(LiveViewPage, { providers: [inModal(vi.fn())], inputs: { heading: 'Door', watch: silent(watching) } });
  const isHidden = vi.spyOn(document, 'hidden', 'get');
  for (const hidden of [true, false]) {
    isHidden.mockReturnValue(hidden);
    document.dispatchEvent(new Event('visibilitychange'));
    await settle();
  }
  expect(watching.map(({ aborted }) => aborted)).toEqual([true, false]);
  isHidden.mockRestore();
});
