import { DestroyRef, Injectable, inject } from '@angular/core';
import { Connection } from '#platform/network/connection';
import type { HttpFailure } from '#platform/network/http-request';
import { SessionService } from '#core/accounts/session.service';
import { LoggerService } from '#core/screen/logger.service';
import { within } from './within.ts';

/** Milliseconds. */
const PATIENCE = 15_000;
const LOGOUT_PATIENCE = 4000;
const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 15_000;

/** What must reach the backend, whatever the phone's network does meanwhile. Every try must be safe to repeat. */
@Injectable({ providedIn: 'root' })
export class Tries {
  private readonly connection = inject(Connection);
  private readonly logger = inject(LoggerService);
  private readonly session = inject(SessionService);
  private readonly waiting = new Set<() => void>();
  /** The connection is followed only from the first failure on: the scripts for it would weigh on each sign-in. */
  private stopFollowing?: () => void;

  constructor() {
    const hurry = () => this.hurry();
    window.addEventListener('online', hurry);
    inject(DestroyRef).onDestroy(() => {
      this.stopFollowing?.();
      window.removeEventListener('online', hurry);
    });
  }

  /** Tries again and again until it works, as long as it is wanted. Undefined when it isn't any more, or when the sign-in has ended. */
  until<T>(isWanted: () => boolean, work: () => Promise<T>, failed?: (error: unknown) => void): Promise<T | undefined> {
    const { ends } = this.session;
    return this.repeat(() => this.session.ends === ends && isWanted(), work, failed);
  }

  /** The same, whoever is signed in. */
  async repeat<T>(goesOn: () => boolean, work: () => Promise<T>, failed: (error: unknown) => void = () => undefined): Promise<T | undefined> {
    for (let pause = FIRST_PAUSE; goesOn(); pause = Math.min(pause * 1.5, LONGEST_PAUSE)) {
      try {
        return await within(PATIENCE, work());
      } catch (error) {
        if (pause === FIRST_PAUSE) void this.logger.handleError(error);
        failed(error);
        if (goesOn()) await this.pause(pause);
      }
    }
    return undefined;
  }

  /** A logout waits for it only a moment. When it has failed by then, so does this, and it is done `later`, as soon as there is a connection. */
  async atLogout(work: () => Promise<unknown>, later: () => Promise<void>): Promise<void> {
    try {
      await within(LOGOUT_PATIENCE, work());
    } catch (error) {
      void this.repeat(
        () => true,
        () =>
          later().catch((failure: HttpFailure) => {
            if (!failure.status || failure.status >= 500) throw failure; // any other answer is a last one
          }),
      );
      throw error;
    }
  }

  /** The connection is back, or something has changed: all try at once. */
  hurry(): void {
    for (const goOn of [...this.waiting]) goOn();
  }

  private pause(milliseconds: number): Promise<void> {
    this.stopFollowing ??= this.connection.follow(isConnected => isConnected && this.hurry());
    return new Promise(resolve => {
      const goOn = () => {
        clearTimeout(timer);
        this.waiting.delete(goOn);
        resolve();
      };
      const timer = setTimeout(goOn, milliseconds);
      this.waiting.add(goOn);
    });
  }
}
