import { Injectable, Injector, inject } from '@angular/core';
import { Store } from '#platform/store';

/** A call for help outlives its page and a restart of the app, but not a logout. What carries it is loaded only when there is one. */
@Injectable({ providedIn: 'root' })
export class CallsForHelp {
  private readonly injector = inject(Injector);
  private readonly store = inject(Store);

  /** Somebody has signed in. */
  async resume(): Promise<void> {
    const {
      my_session_id: call,
      unsentMessages,
      callsToEnd,
      callsToGiveBack,
    } = await this.store.read('my_session_id', 'unsentMessages', 'callsToEnd', 'callsToGiveBack');
    if (!call && ![unsentMessages, callsToEnd, callsToGiveBack].some(left => left?.length)) return;
    const [{ AssistanceService }, { Helping }, { Outbox }] = await Promise.all([
      import('#pages/help/assistance.service'),
      import('#pages/help/helping'),
      import('#pages/help/outbox'),
    ]);
    const assistance = this.injector.get(AssistanceService);
    await Promise.all([assistance.resume(), assistance.endLeftOver(), this.injector.get(Helping).giveBackLeftOver(), this.injector.get(Outbox).resume()]);
  }

  /** While the person is still signed in. */
  async end(): Promise<void> {
    const [{ AssistanceService }, { Helping }] = await this.load();
    const assistance = this.injector.get(AssistanceService);
    await assistance.resume(); // another tab may have made it
    await Promise.all([assistance.endForLogout(), this.injector.get(Helping).giveBackForLogout()]);
  }

  /** Loads the scripts. Called long before a logout needs them, because a browser without a connection gets none. */
  load() {
    return Promise.all([import('#pages/help/assistance.service'), import('#pages/help/helping')]);
  }
}
