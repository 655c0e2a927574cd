/** What asks or waits above the page: until it has gone, the focus is its own. */
const ABOVE = ':is(ion-alert, ion-loading, ion-action-sheet):not(.overlay-hidden)';
/** Also the name of a row, but nothing inside a button: the next key would press that. */
const HEADINGS = ':is(h1, h2, h3, ion-modal ion-title):not(:is(a, button, .ion-activatable) *)';
/** Milliseconds in which a page, a window or the menu places the focus itself. */
const PATIENCE = 400;

interface Place {
  button: HTMLElement;
  /** The headings above the button, the nearest one last. */
  headings: HTMLElement[];
}

/**
 * Who uses the keyboard or a screen reader goes on from where they were. Browsers forget the place when a button is switched off
 * while its work runs, or goes with what it did: then it gets the focus back, or the nearest heading above it.
 */
export function keepFocus(): void {
  /** Where the focus was last: in each window, and on the page below them. */
  const places = new Map<Element, Place>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    if (document.activeElement !== document.body || document.querySelector(ABOVE)) return;
    const layer = [...document.querySelectorAll('ion-modal:not(.overlay-hidden)')].at(-1) ?? document.body;
    const place = places.get(layer);
    if (!place) return;
    // A field would open the phone's keyboard again that people have just closed.
    if (isShown(place.button)) return place.button.matches('input, textarea') ? undefined : focus(place.button);
    const heading = place.headings.findLast(isShown) ?? headingsIn(layer).find(isShown);
    heading?.setAttribute('tabindex', '-1');
    focus(heading);
  };
  // After a tap the place before doesn't count any more. A tap on a button makes a new one, with `focusin`.
  document.addEventListener('pointerdown', ({ target }) => (target as Element).closest(ABOVE) || places.clear());
  document.addEventListener('focusin', event => {
    const target = event.target as HTMLElement;
    if (target.closest(ABOVE)) return;
    const layer = target.closest('ion-modal') ?? document.body;
    const headings = headingsIn(layer).filter(heading => heading.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING);
    places.set(layer, { button: event.composedPath()[0] as HTMLElement, headings });
  });
  new MutationObserver(() => {
    clearTimeout(timer);
    timer = setTimeout(look, PATIENCE);
  }).observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled', 'class'] });
}

const headingsIn = (layer: Element) => [...layer.querySelectorAll<HTMLElement>(HEADINGS)];
const isShown = (element: HTMLElement) => element.checkVisibility();
const focus = (element?: HTMLElement) => element?.focus({ preventScroll: true });
