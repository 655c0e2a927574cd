import { DestroyRef, Injectable, inject } from '@angular/core';
import { pause } from '#platform/pause';
import { LoggerService } from '#core/logger.service';
import { Overlays } from '#core/overlays';
import { shownBriefly } from '#core/shown-time';
import { SessionService } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { Areas } from './areas.service.ts';
import { LatestEvents } from './cards/latest-events.ts';
import { Orders, type GivenOrder } from './orders.ts';
import { NIGHT, type Area } from './panel-areas.ts';

/** Milliseconds between the looks at a panel that may still follow an order. */
export const LATE = [3000, 6000, 12_000, 24_000];

/**
 * An arming that was called off may reach the panel only after the order to disarm. But by then somebody else may have armed the
 * home, and no panel tells the one from the other for sure. So nothing is disarmed here without a word: people decide.
 */
@Injectable()
export class LateArming {
  private readonly areas = inject(Areas);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(LatestEvents);
  private readonly logger = inject(LoggerService);
  private readonly orders = inject(Orders);
  private readonly overlays = inject(Overlays);
  private readonly session = inject(SessionService);
  private readonly tp = inject(TranslatePipe);
  private readonly ends = this.session.ends;
  /** Somebody else may use the phone by now, whom these orders don't concern. */
  private readonly isOver = () => this.ends !== this.session.ends;

  /** The last one of each area. */
  private readonly followed = new Map<Area['id'], GivenOrder>();

  /** For an arming that was answered after it had been called off: whether people want the area disarmed once more. */
  async isUnwanted(arming: GivenOrder, area: Area): Promise<boolean> {
    const disarming = this.orders.newest(arming);
    this.followed.set(area.id, arming);
    for (const time of [this.areas.vendor.settlesIn, ...LATE]) {
      await pause(time);
      if (this.isOver() || this.orders.newest(arming) !== disarming || this.followed.get(area.id) !== arming) return false; // something newer counts
      const answer = disarming?.outcome && (await this.isArmed(area)) ? await this.ask(area) : undefined;
      if (answer !== undefined) return answer;
    }
    return false;
  }

  /** Asks the panel itself, also when the page has gone. */
  private async isArmed({ id }: Area): Promise<boolean> {
    try {
      const { areas, isNightModeOn, isConnected, failure } = await this.areas.vendor.read(false);
      if (failure || isConnected === false) return false; // what its cloud tells may be old
      const state = id === NIGHT ? isNightModeOn && 'stay' : areas.find(area => area.id === id)?.state;
      return state === 'armed' || state === 'stay';
    } catch (error) {
      void this.logger.handleError(error);
      return false;
    }
  }

  /** Undefined when it was left open, or went with a page that people left: then they are asked again. */
  private async ask(area: Area): Promise<boolean | undefined> {
    const event = this.destroyRef.destroyed ? undefined : await this.armingEvent(area);
    if (this.isOver()) return false;
    const text = this.tp.transform('ARMED_THOUGH_DISARMED');
    return this.overlays.presentDecision(this.areas.placeOf(area), event ? [{ text: event, bold: true, break: true }, { text }] : text);
  }

  /** Who it was, and when. The page shows it by then, too. */
  private async armingEvent(area: Area): Promise<string | undefined> {
    await Promise.all([this.areas.refresh(), this.events.reading.run()]);
    const [panel, log] = [this.areas.panel(), this.events.reading.state()];
    if (!panel || log.status !== 'ready' || log.outdated) return undefined;
    const event = this.events.behind(this.areas.find(area.id) ?? { ...area, state: 'stay' }, panel);
    return event && `${event.text} · ${shownBriefly(event.created)}`;
  }
}
