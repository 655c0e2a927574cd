import { Injectable, computed, signal } from '@angular/core';
import { Subject } from 'rxjs';
import type { OpenPanel } from '#core/session.service';

/** What the page and its cards share. Each card is a component that reads for itself and can fail alone. */
@Injectable()
export class ControlContext {
  /** Set before any card is shown, and anew at each reload: with it come fresh tokens. */
  readonly panel = signal<OpenPanel | undefined>(undefined);

  /** Cards read again when this changes: at the start, after a pull, and when a modal changed the panel. */
  readonly reloads = signal(0);

  /** The panel or its cloud can't be reached: the page says so, and the cards hide. */
  readonly serverFail = signal(false);

  /** A command went out: its event follows a moment later. Cards that show events or states listen. */
  readonly commanded = new Subject<void>();

  /** Numbers of the cards that have something to show; the page keeps their order. */
  readonly filled = signal<ReadonlySet<DashboardCard>>(new Set());

  readonly type = computed(() => this.panel()?.type);

  show(card: DashboardCard, isFilled: boolean): void {
    this.filled.update(cards => {
      const next = new Set(cards);
      if (isFilled) next.add(card);
      else next.delete(card);
      return next;
    });
  }
}

/** The cards' numbers, as the user's order keeps them. */
export const DashboardCard = {
  events: 0,
  lastPicture: 1,
  outputs: 2,
  smartLocks: 3,
  sensors: 4,
  cameras: 5,
  zwave: 6,
  alarms: 7,
  troubles: 8,
  homeAutomation: 9,
} as const;
export type DashboardCard = (typeof DashboardCard)[keyof typeof DashboardCard];
