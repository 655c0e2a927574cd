import { Injectable } from '@angular/core';

/** Milliseconds by which the phone's clock and the browser's counter may differ when nobody has set the clock. */
const JITTER = 1000;

/**
 * Tells how old something is. The phone's own clock may be set back: then what was read before would look new for hours. And the
 * browser's counter stands still while some phones sleep. So the clock counts, but for the time by which it was set back.
 */
@Injectable({ providedIn: 'root' })
export class SteadyClock {
  private shown = Date.now();
  private counted = performance.now();
  /** By which it is ahead of the phone's clock. */
  private ahead = 0;

  /** Milliseconds. Only to be compared with others from here, since the app was started. */
  now(): number {
    const [shown, counted] = [Date.now(), performance.now()];
    const lost = counted - this.counted - (shown - this.shown);
    if (lost > JITTER) this.ahead += lost;
    [this.shown, this.counted] = [shown, counted];
    return shown + this.ahead;
  }

  /** For people: what the phone's clock, as it is set now, showed then. */
  dateOf(time: number): Date {
    return new Date(Date.now() - (this.now() - time));
  }
}
