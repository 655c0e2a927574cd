import { enterPage, find, inModal, settle } from '#testing/page';
import { LiveViewPage } from './live-view.page.ts';

const isEnded = (page: HTMLElement) => page.textContent.includes('The live picture has stopped.');

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('never leaves an old picture standing as if it were live', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('createImageBitmap', async () => ({ width: 0, height: 0, close: () => undefined }));
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage: () => undefined } as never);
  let signal!: AbortSignal;
  const watch = async function* (given: AbortSignal) {
    signal = given;
    yield new Blob();
    await new Promise(() => undefined); // the camera falls silent, and the connection stays
  };
  const page = await enterPage(LiveViewPage, { providers: [inModal(vi.fn())], inputs: { heading: 'Door', watch } });
  await settle();
  expect([find(page, 'canvas').className, isEnded(page)]).toEqual(['', false]);
  await vi.advanceTimersByTimeAsync(5000);
  await settle();
  expect([find(page, 'canvas').className, isEnded(page), signal.aborted]).toEqual(['hidden', true, true]);
});
