import { Injectable, Injector, inject } from '@angular/core';
import type { Subscription } from 'rxjs';
import { Device } from '#platform/phone/device';
import { Push, type PushPayload } from '#platform/phone/push';
import { SteadyClock } from '#platform/steady-clock';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { Freshness } from '#core/reading/freshness';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';

/** Milliseconds for which somebody who rang may still be at the door. */
const AT_THE_DOOR = 5 * 60_000;

/** Shows the push messages that come while the app is open, as the lock screen does when it is closed. */
@Injectable({ providedIn: 'root' })
export class PushNews {
  private readonly account = inject(AccountService);
  private readonly clock = inject(SteadyClock);
  private readonly device = inject(Device);
  private readonly freshness = inject(Freshness);
  private readonly injector = inject(Injector);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly push = inject(Push);
  private readonly store = inject(Store);
  private listening?: Subscription | undefined;
  /** `uid`: whose phone it is. Empty when nobody knows. */
  private ring?: { message: PushPayload; until: number; uid: string } | undefined;

  /** From the first page on, if the user allows messages. The phone has kept what came before, also the message that opened the app. */
  async listen(): Promise<void> {
    if (!this.device.isNative || !(await this.push.isAllowed())) return;
    this.listening ??= this.push.messages.subscribe({
      next: message => void this.hear(message).catch(error => this.logger.handleError(error)),
      error: error => {
        this.listening = undefined;
        void this.logger.handleError(error);
      },
    });
  }

  private async hear(message: PushPayload): Promise<void> {
    const { fcm_token: token, user, lastUser } = await this.store.read('fcm_token', 'user', 'lastUser');
    // With an empty token it is for somebody who has left. With none, or no user, the store was lost, and nobody knows for whom it is:
    // then only a ring counts, because the doorbell itself asks whose home it is.
    const isKnown = !!token && !!(user || lastUser);
    if (token === '' || !(isKnown || isRing(message))) return;
    this.freshness.hear();
    if (isKnown && !message.wasTapped && message.info) this.overlays.showNews(message.info);
    if (!isRing(message)) return;
    this.ring = { message, until: this.clock.now() + AT_THE_DOOR, uid: user?.uid || lastUser || '' };
    await this.answerRing();
  }

  /** Somebody may have rung just before the sign-in. Whoever else signs in hears nothing of it. */
  async answerRing(): Promise<void> {
    const user = await this.account.current();
    const { ring } = this;
    if (!user || !ring) return;
    this.ring = undefined;
    if (ring.until > this.clock.now() && (!ring.uid || ring.uid === user.uid)) await this.answerDoor(ring.message);
  }

  private async answerDoor(message: PushPayload): Promise<void> {
    const { Doorbell } = await import('#panel/dahua/doorbell.service');
    await this.injector.get(Doorbell).answer(message);
  }
}

const isRing = ({ msgType }: PushPayload) => msgType === 'callBellEvent';
