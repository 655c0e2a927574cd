import type { Signal } from '@angular/core';

/** One card of the notification settings. It loads and fails alone; a pull on the page reads all of them anew. */
export abstract class NotificationCard {
  /** The card has got its first answer, and with it its height. */
  abstract readonly isAnswered: Signal<boolean>;
  abstract reload(): Promise<unknown>;
}
