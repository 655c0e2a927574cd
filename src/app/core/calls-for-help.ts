import { Injectable, Injector, inject } from '@angular/core';
import { Store } from '#platform/store';

/** A call for help outlives its page and a restart of the app, but not a logout. What carries it is loaded only when there is one. */
@Injectable({ providedIn: 'root' })
export class CallsForHelp {
  private readonly injector = inject(Injector);
  private readonly store = inject(Store);

  /** Somebody has signed in. */
  async resume(): Promise<void> {
    const { my_session_id: call, unsentMessages: unsent, callsToEnd: left } = await this.store.read('my_session_id', 'unsentMessages', 'callsToEnd');
    if (!call && !unsent?.length && !left?.length) return;
    const [{ AssistanceService }, { Outbox }] = await Promise.all([import('#pages/help/assistance.service'), import('#pages/help/outbox')]);
    const assistance = this.injector.get(AssistanceService);
    await Promise.all([assistance.resume(), assistance.endLeft(), this.injector.get(Outbox).resume()]);
  }

  /** While the person is still signed in. */
  async end(): Promise<void> {
    const { AssistanceService } = await import('#pages/help/assistance.service');
    const assistance = this.injector.get(AssistanceService);
    await assistance.resume(); // another tab may have made it
    await assistance.endForLogout();
  }
}
