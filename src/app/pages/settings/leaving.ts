import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { SessionService } from '#core/accounts/session.service';
import { Navigation } from '#core/screen/navigation';
import { CurrentPanel } from '#panel/current-panel';

/** Leads out of a panel that was reset, renamed or removed. */
@Injectable()
export class Leaving {
  private readonly current = inject(CurrentPanel);
  private readonly navigation = inject(Navigation);
  private readonly session = inject(SessionService);

  /** The page closes in a moment: people still read what has happened, and can't change anything more. */
  readonly hasBegun = signal(false);
  private readonly timers: ReturnType<typeof setTimeout>[] = [];

  private readonly destroyRef = inject(DestroyRef);

  constructor() {
    this.destroyRef.onDestroy(() => this.timers.forEach(clearTimeout));
  }

  /** Does `step` after that time, unless people have left the page by then. */
  later(milliseconds: number, step: () => unknown): void {
    if (this.destroyRef.destroyed) return;
    this.hasBegun.set(true);
    this.timers.push(setTimeout(step, milliseconds));
  }

  /** People have opened another home meanwhile. */
  async isElsewhere(): Promise<boolean> {
    const panel = await this.session.openPanel();
    return !!panel && panel.id !== (await this.current.id());
  }

  /** To the list of systems. Who is elsewhere stays there. */
  async leave(): Promise<void> {
    if (await this.isElsewhere()) return;
    await this.session.leavePanel();
    await this.navigation.toRoot('/start-panel');
  }
}
