import { Injectable, inject, signal } from '@angular/core';
import { Subject, filter, firstValueFrom } from 'rxjs';
import { SteadyClock } from '#platform/steady-clock';
import { SessionService } from '#core/accounts/session.service';
import { SETTLING } from '#core/changing/recent-changes';
import { Freshness } from '#core/reading/freshness';
import type { Area, Order } from './panel-areas.ts';

interface Target {
  /** Id of the panel. */
  readonly home: string;
  readonly area: Area['id'];
}

export interface GivenOrder extends Target {
  readonly order: Order;
  /** What was ordered later has a higher one. */
  readonly turn: number;
  /** Of the sign-in. */
  readonly ends: number;
  /** "lost": without an answer. The panel may have followed it all the same. */
  outcome?: 'taken' | 'refused' | 'lost';
  /** By the `SteadyClock`. */
  takenAt?: number;
  /** The panel has followed it, or should have by now: its word counts, on every page. */
  isSettled?: boolean;
}

/** The orders to all homes. They outlive the page that gave them, because an answer can take half a minute. */
@Injectable({ providedIn: 'root' })
export class Orders {
  private readonly clock = inject(SteadyClock);
  private readonly freshness = inject(Freshness);
  private readonly session = inject(SessionService);

  readonly underway = signal<readonly GivenOrder[]>([]);
  readonly answered = new Subject<GivenOrder>();

  /** Of each area, oldest first. Only those that may still matter. */
  private readonly given = new Map<string, readonly GivenOrder[]>();
  private turn = 0;

  begin(target: Target, order: Order): GivenOrder {
    const given: GivenOrder = { ...target, order, turn: ++this.turn, ends: this.session.ends };
    this.underway.update(orders => [...orders, given]);
    const { orders } = this.session;
    const answer = firstValueFrom(this.answered.pipe(filter(order => order === given))).finally(() => orders.delete(answer));
    orders.add(answer);
    const key = keyOf(target);
    this.given.set(key, [...(this.given.get(key) ?? []).filter(other => !other.outcome || other === this.newest(target)), given]);
    return given;
  }

  end(order: GivenOrder, outcome: NonNullable<GivenOrder['outcome']>): void {
    Object.assign(order, { outcome, ...(outcome === 'taken' && { takenAt: this.clock.now() }) });
    this.underway.update(orders => orders.filter(other => other !== order));
    this.answered.next(order);
    if (outcome === 'lost') this.freshness.hear(); // also for a page that is opened after this one
  }

  /** What holds for an area. An order that was refused leaves the one before it in force. */
  newest(target: Target): GivenOrder | undefined {
    return this.given.get(keyOf(target))?.findLast(({ outcome }) => outcome !== 'refused');
  }

  /** What was ordered just before, maybe on another page, and the panel may still follow. */
  awaited(target: Target): GivenOrder | undefined {
    const newest = this.newest(target);
    return newest && this.isOpen(newest) ? newest : undefined;
  }

  /** An arming so soon after a disarming that the cloud may still tell how the area was armed before both. */
  isRearming(order: GivenOrder): boolean {
    const before = this.given.get(keyOf(order))?.findLast(({ turn, outcome }) => turn < order.turn && outcome !== 'refused');
    return order.order !== 'disarm' && before?.order === 'disarm' && this.isOpen(before);
  }

  private isOpen({ takenAt, isSettled, ends }: GivenOrder): boolean {
    return !!takenAt && !isSettled && ends === this.session.ends && this.clock.now() < takenAt + SETTLING;
  }

  /** Resolves when no earlier disarming of the area is on its way: that would undo an arming which the panel has followed already. */
  async afterDisarming(order: GivenOrder): Promise<void> {
    const isUndone = ({ order: other, turn, ...target }: GivenOrder) => other === 'disarm' && turn < order.turn && keyOf(target) === keyOf(order);
    while (this.underway().some(isUndone)) await firstValueFrom(this.answered);
  }

  /** An arming after which somebody has disarmed the area, and maybe armed it again. */
  isCalledOff({ order, turn, ...target }: GivenOrder): boolean {
    const later = this.given.get(keyOf(target))?.filter(other => other.turn > turn && other.outcome !== 'refused');
    return order !== 'disarm' && !!later?.some(other => other.order === 'disarm');
  }
}

const keyOf = ({ home, area }: Target) => JSON.stringify([home, area]);
