/** Pixels that a toast keeps from the edge, and from what it stands beside. */
const GAP = 10;

/**
 * What a toast must stand beside, so that it covers no button of the topmost modal, nor the head of a page, with its menu, or its
 * foot: a button there calls off an arming. Undefined when it can stand at the edge of the screen.
 */
export function neighbourOf(toast: HTMLElement, position: 'top' | 'bottom'): HTMLElement | undefined {
  const modal = [...document.querySelectorAll<HTMLElement>('ion-modal:not(.overlay-hidden)')].at(-1);
  const taken = [
    ...(modal?.querySelectorAll<HTMLElement>('ion-header, ion-footer, ion-button, button') ?? document.querySelectorAll<HTMLElement>('ion-header, ion-footer')),
  ]
    .map(element => ({ element, box: element.getBoundingClientRect() }))
    .filter(({ box }) => box.height > 0);
  const height = heightOf(toast);
  let neighbour: HTMLElement | undefined;
  let edge = position === 'top' ? 0 : innerHeight;
  for (;;) {
    const [from, to] = position === 'top' ? [edge, edge + GAP + height] : [edge - GAP - height, edge];
    const next = taken.find(({ box }) => box.top < to && box.bottom > from);
    if (!next) return neighbour;
    const beyond = position === 'top' ? next.box.bottom : next.box.top;
    if (position === 'top' ? beyond + GAP + height > innerHeight : beyond - GAP - height < 0) return neighbour; // no room at all
    [neighbour, edge] = [next.element, beyond];
  }
}

/** Before it is shown. */
function heightOf(toast: HTMLElement): number {
  toast.classList.remove('overlay-hidden');
  const height = toast.shadowRoot?.querySelector<HTMLElement>('.toast-wrapper')?.offsetHeight ?? 0;
  toast.classList.add('overlay-hidden');
  return height;
}
