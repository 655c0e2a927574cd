import { DestroyRef, Directive, ElementRef, inject, input, output, signal } from '@angular/core';

/** From here on a touch counts as a press. What follows is the time that it must be held. */
const PRESS = 250;
/** Pixels that a finger may move up or down. Beyond them it scrolls. */
const STILL = 10;
/** After a tap the word for what to do instead can be read so long. */
const HINT = 700;

/** Something that must be held, with a finger, a mouse or a key, so that nobody does it by accident. The tap in which a hold ends is none. */
@Directive({
  selector: '[appHold]',
  host: {
    '[class.pressed]': 'isPressed()',
    style: 'touch-action: manipulation; user-select: none; -webkit-user-select: none; -webkit-touch-callout: none',
    '(pointerdown)': 'press($event)',
    '(keydown.enter)': 'pressKey($event)',
    '(keydown.space)': 'pressKey($event)',
    '(contextmenu)': '$event.preventDefault()',
  },
})
export class HoldDirective {
  /** Milliseconds. */
  readonly appHold = input(500);
  /** Once for each press. */
  readonly held = output();
  /** With `held`, and again after each further interval while the press lasts. */
  readonly ticked = output();
  /** The press ended, whether or not it was held long enough. */
  readonly released = output();
  /** For what else a short tap does, where the element is no button of its own. */
  readonly tapped = output();

  /** Until it was held; ":active" follows a finger only on some phones. */
  protected readonly isPressed = signal(false);
  private hint?: ReturnType<typeof setTimeout>;

  private timer?: ReturnType<typeof setTimeout>;
  private ending?: AbortController;
  private wasHeld = false;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    element.addEventListener('click', event => this.tap(event), { capture: true });
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  protected press(event: PointerEvent): void {
    if (event.button !== 0 || !event.isPrimary) return;
    const end = this.begin();
    const { clientY } = event;
    const element = event.currentTarget as HTMLElement;
    element.addEventListener('pointerleave', ({ target }) => target === element && this.release(), end);
    // A button that is switched off meanwhile doesn't hear the finger go.
    for (const type of ['pointerup', 'pointercancel'] as const) document.addEventListener(type, () => this.release(), end);
    document.addEventListener('pointermove', move => Math.abs(move.clientY - clientY) > STILL && this.release(), end);
  }

  protected pressKey(event: Event): void {
    if ((event as KeyboardEvent).repeat) return;
    const end = this.begin();
    for (const type of ['keyup', 'focusout'] as const) document.addEventListener(type, () => this.release(), end);
  }

  private begin(): AddEventListenerOptions {
    this.stop();
    this.wasHeld = false;
    this.isPressed.set(true);
    this.timer = setTimeout(() => this.tick(), PRESS + this.appHold());
    this.ending = new AbortController();
    return { signal: this.ending.signal, capture: true };
  }

  private tick(): void {
    this.timer = setTimeout(() => this.tick(), this.appHold());
    if (!this.wasHeld) {
      this.wasHeld = true;
      this.isPressed.set(false);
      this.held.emit();
    }
    this.ticked.emit();
  }

  private release(): void {
    this.stop();
    this.released.emit();
  }

  private stop(): void {
    clearTimeout(this.timer);
    clearTimeout(this.hint);
    this.isPressed.set(false);
    this.ending?.abort();
  }

  private tap(event: Event): void {
    if (this.wasHeld) event.stopImmediatePropagation();
    else {
      this.isPressed.set(true);
      this.hint = setTimeout(() => this.isPressed.set(false), HINT);
      this.tapped.emit();
    }
    this.wasHeld = false;
  }
}
