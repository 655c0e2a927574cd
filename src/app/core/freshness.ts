import { DestroyRef, ElementRef, Injectable, inject, type Signal } from '@angular/core';
import { Subject } from 'rxjs';
import { Device } from '#platform/device';

/** Milliseconds. */
const AWAY = 60_000;
const LEFT_OPEN = 5 * AWAY;
const STEP = 5000;

/** A page that lies under another one, and what people fill in or answer: nothing may change under their hands. */
const HIDDEN = '.ion-page-hidden';
const FORM = 'ion-modal form, ion-alert, ion-action-sheet, ion-loading';
const FIELD = 'input, textarea, select, [contenteditable]';

/** Something that a view reads and shows. Its times are in milliseconds: when the reading began, `Infinity` before there is one. */
export interface Reading {
  /** Of what is shown. */
  shown: number;
  /** Of the latest try. */
  tried: number;
  readonly isRunning: Signal<boolean>;
  /** Whether it may be read without being asked for. */
  renews(): boolean;
  markOld(): void;
  renew(): unknown;
}

/** Lets nothing old look like the present: when the app was away, and on a page that is left open. */
@Injectable({ providedIn: 'root' })
export class Freshness {
  /** A push message told something of one of the user's homes. */
  readonly happened = new Subject<void>();

  private readonly readings = new Map<Reading, ElementRef<HTMLElement> | null>();
  private readonly orders = new Set<() => boolean>();
  /** The app was on the screen. */
  private seen = Date.now();
  /** What was read before the app was away is old. */
  private back = 0;

  constructor() {
    const timer = setInterval(() => this.look(), STEP);
    const end = inject(Device).onResume(() => this.look());
    const connected = () => this.renew(true);
    window.addEventListener('online', connected);
    inject(DestroyRef).onDestroy(() => {
      clearInterval(timer);
      window.removeEventListener('online', connected);
      end();
    });
  }

  /** For a view: marks what it shows when that is old, and reads it anew as soon as it disturbs nobody. */
  follow(reading: Reading): void {
    this.readings.set(reading, inject(ElementRef, { optional: true }));
    inject(DestroyRef).onDestroy(() => this.readings.delete(reading));
  }

  /** For a view that may say "all is well": that is read anew when something has happened. */
  whenHappened(read: () => unknown): void {
    const subscription = this.happened.subscribe(() => void read());
    inject(DestroyRef).onDestroy(() => subscription.unsubscribe());
  }

  /** For orders that a view gives: while one runs, nothing is read by itself. */
  waitFor(isRunning: () => boolean): void {
    this.orders.add(isRunning);
    inject(DestroyRef).onDestroy(() => this.orders.delete(isRunning));
  }

  isOld(time: number): boolean {
    return time < Math.max(this.back, Date.now() - LEFT_OPEN - 2 * STEP); // until then the new answer may come unnoticed
  }

  private look(): void {
    if (document.visibilityState !== 'visible') return;
    const now = Date.now();
    // A phone in a pocket stops the timers, and not every one tells that the app comes back.
    if (now - this.seen >= AWAY) this.back = now - AWAY;
    this.seen = now;
    setTimeout(() => this.renew()); // after what pages read by themselves when the app comes back
  }

  /** A phone that wakes up often has no connection yet: what failed then is read as soon as it has one. */
  private renew(isConnected = false): void {
    for (const reading of this.readings.keys()) if (this.isOld(reading.shown)) reading.markOld();
    const limit = Math.max(this.back, Date.now() - LEFT_OPEN);
    const due = [...this.readings].filter(([{ tried, shown, isRunning }]) => !isRunning() && (tried < limit || (isConnected && shown !== tried)));
    if (!due.length || this.isDisturbed() || document.visibilityState !== 'visible') return;
    for (const [reading, view] of due) if (reading.renews() && !view?.nativeElement.closest?.(HIDDEN)) reading.renew();
  }

  private isDisturbed(): boolean {
    return [...this.orders].some(isRunning => isRunning()) || !!document.querySelector(FORM) || !!document.activeElement?.matches(FIELD);
  }
}
