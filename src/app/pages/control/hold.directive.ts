import { DestroyRef, Directive, ElementRef, inject, input, output, signal } from '@angular/core';
import { Overlays } from '#core/screen/overlays';

/** Milliseconds after which a touch counts as a press. Only then the time begins for which it must be held. */
const PRESS = 250;
/** Pixels that a finger may move up or down. Beyond them it scrolls. */
const STILL = 10;
/** Milliseconds for which "HOLD" shows after a tap. */
const HINT = 700;
/** Milliseconds within which the browser sends the click that belongs to a press. */
const CLICK = 1000;

/**
 * Something that must be held, with a finger, a mouse or a key, so that nobody does it by accident. The click with which a hold ends
 * doesn't count. Screen readers, voice control and switches can't hold: they are asked instead, and so is who pressed a key too briefly.
 */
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
  private readonly overlays = inject(Overlays);

  /** Milliseconds. */
  readonly appHold = input(500);
  /** For who can't hold: what is to be done, and with what. Without it nobody is asked, and a click is a click. */
  readonly question = input<readonly [what: string, which: string]>();
  /** The question was answered with yes. */
  readonly confirmed = output();
  /** Once for each press. */
  readonly held = output();
  /** With `held`, and again after each further interval while the press lasts. */
  readonly ticked = output();
  /** The press ended, whether or not it was held long enough. */
  readonly released = output();
  /** For what else a short tap does, where the element is no button of its own. */
  readonly tapped = output();

  /** From the touch until it was held long enough. On some phones ":active" doesn't follow a finger. */
  protected readonly isPressed = signal(false);
  private hint?: ReturnType<typeof setTimeout>;

  private timer?: ReturnType<typeof setTimeout>;
  private ending?: AbortController;
  /** What the next click belongs to. */
  private last?: 'press' | 'hold' | undefined;
  private forgetting?: ReturnType<typeof setTimeout>;
  private isAsking = false;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    element.addEventListener('click', event => this.tap(event), { capture: true });
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  protected press(event: PointerEvent): void {
    if (event.button !== 0 || !event.isPrimary || isMadeUp(event)) return;
    const end = this.begin();
    const { clientY } = event;
    const element = event.currentTarget as HTMLElement;
    element.addEventListener('pointerleave', ({ target }) => target === element && this.release(), end);
    // A button that is switched off meanwhile doesn't hear the finger go.
    for (const type of ['pointerup', 'pointercancel'] as const) document.addEventListener(type, () => this.release(), end);
    document.addEventListener('pointermove', move => Math.abs(move.clientY - clientY) > STILL && this.release(), end);
  }

  /** The key's own click would come before anybody knows whether it will be held, and again while it is. */
  protected pressKey(event: Event): void {
    event.preventDefault();
    if ((event as KeyboardEvent).repeat) return;
    const end = this.begin();
    const lift = (up: Event) => {
      const isShort = this.last === 'press';
      up.preventDefault();
      this.release();
      if (!isShort) return;
      this.last = undefined;
      (event.target as HTMLElement).click();
    };
    document.addEventListener('keyup', lift, end);
    document.addEventListener('focusout', () => this.release(), end);
  }

  private begin(): AddEventListenerOptions {
    this.stop();
    this.last = 'press';
    this.isPressed.set(true);
    this.timer = setTimeout(() => this.tick(), PRESS + this.appHold());
    this.ending = new AbortController();
    return { signal: this.ending.signal, capture: true };
  }

  private tick(): void {
    this.timer = setTimeout(() => this.tick(), this.appHold());
    if (this.last !== 'hold') {
      this.last = 'hold';
      this.isPressed.set(false);
      this.held.emit();
    }
    this.ticked.emit();
  }

  private release(): void {
    this.stop();
    this.forgetting = setTimeout(() => (this.last = undefined), CLICK);
    this.released.emit();
  }

  private stop(): void {
    clearTimeout(this.timer);
    clearTimeout(this.hint);
    clearTimeout(this.forgetting);
    this.isPressed.set(false);
    this.ending?.abort();
  }

  private tap(event: Event): void {
    const { last } = this;
    this.last = undefined;
    const question = this.question();
    if (last === 'hold') event.stopImmediatePropagation();
    else if (!last && question) {
      event.stopImmediatePropagation();
      void this.ask(question);
    } else {
      this.isPressed.set(true);
      this.hint = setTimeout(() => this.isPressed.set(false), HINT);
      this.tapped.emit();
    }
  }

  private async ask([what, which]: readonly [string, string]): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    const isSure = await this.overlays.presentConfirmALert(what, which).finally(() => (this.isAsking = false));
    // Somebody else may have done it meanwhile: a lock would be opened by who wanted to close it.
    if (isSure && this.question()?.join() === [what, which].join()) this.confirmed.emit();
  }
}

/** Phones' screen readers send a whole press for a plain activation. No finger and no mouse is that light and that small. */
const isMadeUp = ({ pressure, width, height }: PointerEvent) => !pressure && width <= 1 && height <= 1;
