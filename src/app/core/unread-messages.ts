import { Injectable, inject, signal } from '@angular/core';
import type { PushPayload } from '#platform/push';
import { Store } from '#platform/store';

export interface UnreadMessage extends PushPayload {
  /** When it came, in milliseconds. */
  came: number;
}

/** Push messages that came while nobody was signed in. They wait for the person whose alarms the phone gets, and leave it with that person. */
@Injectable({ providedIn: 'root' })
export class UnreadMessages {
  private readonly store = inject(Store);
  private last: Promise<unknown> = Promise.resolve();

  /** Who tapped one has read it. */
  readonly areThere = signal(false);

  async look(): Promise<void> {
    await this.change(list => list);
  }

  async add(message: PushPayload): Promise<void> {
    await this.change(list => [...list, { ...message, came: Date.now() }]);
  }

  /** All of them, which are read from now on. */
  take(): Promise<readonly UnreadMessage[]> {
    return this.change(() => []);
  }

  /** Returns what was there. */
  private change(edit: (list: readonly UnreadMessage[]) => readonly UnreadMessage[]): Promise<readonly UnreadMessage[]> {
    const change = this.last.then(async () => {
      const before = (await this.store.get('unreadMessages')) ?? [];
      const now = edit(before);
      if (now !== before) await this.store.write({ unreadMessages: now.length ? now : undefined });
      this.areThere.set(now.some(({ wasTapped }) => !wasTapped));
      return before;
    });
    this.last = change.catch(() => undefined);
    return change;
  }
}
