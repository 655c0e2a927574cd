import { Injectable, inject } from '@angular/core';
import { Push } from '#platform/phone/push';
import { Store } from '#platform/store';
import { Tries } from '#core/changing/tries';

/**
 * Gets the phone a new push token after each session: the old one still stands in the record of the person who was signed in, and
 * would go on bringing their alarms. An empty `fcm_token` in the store means that this is still to be done.
 */
@Injectable({ providedIn: 'root' })
export class PushToken {
  private readonly push = inject(Push);
  private readonly store = inject(Store);
  private readonly tries = inject(Tries);
  private running?: Promise<void> | undefined;

  /** Fails when the phone may still get the messages of who was signed in before. */
  release(): Promise<void> {
    return (this.running ??= this.run().finally(() => (this.running = undefined)));
  }

  /** For a phone that nobody uses: tried until it works, not only when the next person signs in. Resolves after the first try. */
  releaseAtLast(): Promise<void> {
    return new Promise(resolve => {
      const [release, tried] = [() => this.release(), () => resolve()];
      void this.tries.repeat(() => true, release, tried).then(tried);
    });
  }

  private async run(): Promise<void> {
    if ((await this.store.get('fcm_token')) !== '') return;
    // The phone holds back that person's messages until something listens: here they are heard and dropped.
    const ignored = this.push.messages.subscribe({ error: () => undefined });
    try {
      await this.push.clearAll();
      await this.push.replaceToken();
    } finally {
      ignored.unsubscribe();
    }
    await this.store.remove('fcm_token');
  }
}
