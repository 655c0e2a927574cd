import { signal } from '@angular/core';
import type { Area, ExitDelay, Order } from './panel-areas.ts';

/** The time to leave an area that was just armed. It follows the clock, because a phone in a pocket holds its timers. */
export class Countdown {
  /** The panel's seconds. */
  readonly left = signal(0);
  /** Not while it is being called off. */
  readonly isShown = signal(true);
  /** True when the time is up, false when it was stopped. */
  readonly done: Promise<boolean>;

  private readonly start = Date.now();
  private timer?: ReturnType<typeof setTimeout>;
  private end!: (isUp: boolean) => void;

  constructor(
    readonly area: Area,
    readonly order: Order,
    private readonly delay: ExitDelay,
  ) {
    this.done = new Promise(resolve => (this.end = resolve));
    this.count();
  }

  get seconds(): number {
    return this.delay.seconds;
  }

  stop(): void {
    clearTimeout(this.timer);
    this.end(false);
  }

  private count(): void {
    const { seconds, step } = this.delay;
    const passed = Math.floor((Date.now() - this.start) / step);
    this.left.set(Math.max(0, seconds - passed));
    if (passed >= seconds) this.end(true);
    else this.timer = setTimeout(() => this.count(), this.start + (passed + 1) * step - Date.now());
  }
}
