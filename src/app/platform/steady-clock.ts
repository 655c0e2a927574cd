import { Injectable } from '@angular/core';

/**
 * Tells how old something is. The phone's own clock may be set back: then what was read before would look new for hours. And the
 * browser's counter stands still while some phones sleep. So the greater step of both counts.
 */
@Injectable({ providedIn: 'root' })
export class SteadyClock {
  private shown = Date.now();
  private counted = performance.now();
  private time = this.shown;

  /** Milliseconds. Only to be compared with others from here, since the app was started. */
  now(): number {
    const [shown, counted] = [Date.now(), performance.now()];
    this.time += Math.max(0, shown - this.shown, counted - this.counted);
    [this.shown, this.counted] = [shown, counted];
    return this.time;
  }

  /** For people: what the phone's clock, as it is set now, showed then. */
  dateOf(time: number): Date {
    return new Date(Date.now() - (this.now() - time));
  }
}
