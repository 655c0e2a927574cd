import { Injectable } from '@angular/core';

const NAME = 'signed-in';

/** The tabs of a browser share what lies on the phone. In each of them somebody may be signed in. */
@Injectable({ providedIn: 'root' })
export class Tabs {
  private isOver = (): void => undefined;
  private use: Promise<unknown> = Promise.resolve();

  /** Somebody is signed in here, until `leave` or the end of the tab. */
  enter(): void {
    this.isOver();
    const isOver = new Promise<void>(resolve => (this.isOver = resolve));
    this.use = this.hold({ mode: 'shared' }, () => isOver);
  }

  leave(): void {
    this.isOver();
  }

  /** Somebody is signed in in another one, whether it is seen or not. Only after `leave`. */
  async isAnotherUsed(): Promise<boolean> {
    await this.use;
    return (await this.hold({ ifAvailable: true }, async lock => !lock)) ?? false;
  }

  /** Each browser keeps such locks, and gives them back when a tab has gone. Only tests have none. */
  private async hold<T>(options: LockOptions, work: (lock: Lock | null) => Promise<T>): Promise<T | undefined> {
    return (await navigator.locks?.request(NAME, options, work)) as T | undefined;
  }
}
