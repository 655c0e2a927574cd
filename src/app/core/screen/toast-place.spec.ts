import { keepClear } from './toast-place.ts';

const HEIGHT = 50;

/** Each element with `data-at="top-bottom"` stands there, on a screen of 800 pixels. */
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('innerHeight', 800);
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    const [top = 0, bottom = 0] = (this.getAttribute('data-at') ?? '').split('-').map(Number);
    return new DOMRect(0, top, 400, bottom - top);
  });
});
afterEach(() => document.body.replaceChildren());

function makeToast(): HTMLElement {
  const toast = document.createElement('ion-toast');
  const wrapper = document.createElement('div');
  wrapper.className = 'toast-wrapper';
  Object.defineProperty(wrapper, 'offsetHeight', { value: HEIGHT });
  toast.attachShadow({ mode: 'open' }).append(wrapper);
  return toast;
}
/** Pixels between the edge of the screen and the room for the toast. */
const room = (toast: HTMLElement) => Number(/(\d+)px - /.exec(toast.style.translate)?.[1]);

const FRAME = '<ion-header data-at="0-56"></ion-header><ion-footer data-at="700-800"></ion-footer>';
const list = (row: string) => `<ion-modal><ion-header data-at="0-56"></ion-header>${row}</ion-modal>`;

it.each<[string, page: string, edge: 'top' | 'bottom', room: number]>([
  ['at the edge of a page without a frame', '', 'bottom', 0],
  ['above the foot of a page', FRAME, 'bottom', 100],
  ['below what must be read first', `${FRAME}<div class="bands" data-at="56-200"></div>`, 'top', 200],
  ['below the buttons that arm and disarm', `${FRAME}<app-arm-controls><ion-card data-at="100-400"></ion-card></app-arm-controls>`, 'top', 400],
  ['below a window, whatever the page behind it has', `${FRAME}<ion-modal><ion-button data-at="600-650"></ion-button></ion-modal>`, 'bottom', 0],
  ['above the button of a window that has no room below', `${FRAME}<ion-modal><ion-button data-at="720-770"></ion-button></ion-modal>`, 'bottom', 80],
  ['on the last rows of a list', list('<ion-item><button data-at="740-790"></button></ion-item>'), 'bottom', 0],
  ['at the edge when buttons leave no room', list('<button data-at="60-790"></button>'), 'bottom', 0],
])('stands %s', (_, page, edge, expected) => {
  document.body.innerHTML = page;
  const toast = makeToast();
  keepClear(toast, edge)();
  expect(room(toast)).toBe(expected);
});

it('moves when a window opens or the page changes, but not while they slide', () => {
  document.body.innerHTML = FRAME;
  const toast = makeToast();
  const leave = keepClear(toast, 'bottom');
  const footer = document.querySelector('ion-footer')!;
  footer.setAttribute('data-at', '720-820');
  vi.advanceTimersByTime(100);
  expect(room(toast)).toBe(100);
  footer.remove();
  vi.advanceTimersByTime(200);
  expect(room(toast)).toBe(0);
  leave();
  expect(vi.getTimerCount()).toBe(0);
});
