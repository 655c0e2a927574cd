import { signal } from '@angular/core';
import type { ArmState } from './arm-state.ts';
import type { Area } from './panel-areas.ts';

interface Accepted {
  state: ArmState;
  isLeaving: boolean;
  turn: number;
  time: Date;
  /** Milliseconds. By then the panel must have followed it. */
  until: number;
  isOver?: boolean;
}

/** What clouds took, by area. Panels follow a little later: until then the state is the ordered one, whatever they still tell. */
export class AcceptedOrders {
  private readonly orders = signal<ReadonlyMap<Area['id'], Accepted>>(new Map());

  add(id: Area['id'], order: Accepted): void {
    this.orders.update(orders => new Map(orders).set(id, order));
  }

  /** Of an order that is newer than a reading. */
  timeAfter(id: Area['id'], turn: number): Date | undefined {
    return this.newerThan(id, turn)?.time;
  }

  /** An area as it was read, or as ordered since then. */
  shown(area: Area, turn: number): Area {
    const order = this.newerThan(area.id, turn);
    return order ? changed(area, order) : area;
  }

  /** An area as a new reading tells it. `asked` is the time at which that began. */
  compare(area: Area, turn: number, asked: number): Area {
    const order = this.orders().get(area.id);
    if (!order || order.isOver || order.turn > turn) return area;
    order.isOver = area.state === order.state || asked >= order.until;
    return order.isOver ? area : changed(area, order);
  }

  isAwaited(id: Area['id']): boolean {
    const order = this.orders().get(id);
    return !!order && !order.isOver;
  }

  /** From now on the panel's word counts. */
  end(id: Area['id']): void {
    const order = this.orders().get(id);
    if (order) order.isOver = true;
  }

  private newerThan(id: Area['id'], turn: number): Accepted | undefined {
    const order = this.orders().get(id);
    return order && order.turn > turn ? order : undefined;
  }
}

const changed = (area: Area, { state, isLeaving }: Accepted): Area => ({ ...area, state, isLeaving });
