import { Injectable, inject, signal } from '@angular/core';
import { Store } from '#platform/store';
import { LoggerService } from '#core/screen/logger.service';
import { DashboardCard } from './control-context.ts';

/** Milliseconds for which the bar that ends the reordering shows that it was tapped. */
const CLOSING = 250;

/** The cards in the order that the user gave them, and the mode in which they can be moved. */
@Injectable()
export class CardOrder {
  private readonly logger = inject(LoggerService);
  private readonly store = inject(Store);

  /** Each card has its place, also while it has nothing to show. */
  readonly items = signal<readonly DashboardCard[]>([]);
  readonly isActive = signal(false);
  readonly isClosing = signal(false);

  async read(): Promise<void> {
    this.isActive.set(false);
    const stored = await this.store.get('itemsOrder');
    if (!stored) await this.store.set('itemsOrder', [...ALL]);
    this.items.set(complete(stored ?? ALL));
  }

  reorderOn(): void {
    this.isActive.set(true);
  }

  reorderOff(): void {
    if (!this.isActive() || this.isClosing()) return;
    this.isClosing.set(true);
    setTimeout(() => {
      this.isActive.set(false);
      this.isClosing.set(false);
    }, CLOSING);
  }

  /** Places count the cards that show nothing, too. */
  async move(from: number, to: number): Promise<void> {
    const items = [...this.items()];
    items.splice(to, 0, ...items.splice(from, 1));
    this.items.set(items);
    await this.store.set('itemsOrder', items);
    void this.logger.addLogItem('REORDER_ITEMS', items);
  }
}

const ALL = Object.values(DashboardCard);

/** Cards that the stored order doesn't know yet come last, home automation before the others. */
const complete = (stored: readonly number[]): DashboardCard[] =>
  [...new Set([...stored, DashboardCard.homeAutomation, ...ALL])].filter((card): card is DashboardCard => (ALL as readonly number[]).includes(card));
