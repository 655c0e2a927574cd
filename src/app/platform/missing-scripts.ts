import { Injectable, signal } from '@angular/core';

/** Browsers' words for it. */
const WORDS = /dynamically imported module|importing a module script failed/i;
/** The framework's own number, for a part of a page (`@defer`). */
const DEFERRED = -750;

/**
 * Parts of the app that didn't come, because there is no connection or a new release has taken their place. Some
 * browsers never ask for such a script again, and an old release's will never come: only loading the app anew always helps.
 * `ui/states/missing-script` offers that.
 */
@Injectable({ providedIn: 'root' })
export class MissingScripts {
  /** The address to begin at; undefined while nothing is missing. */
  readonly wanted = signal<string | undefined>(undefined);

  /** For every failure that nobody expected. `address` is where people wanted to go. */
  notice(error: unknown, address = location.href): void {
    const { message, code, error: cause } = (error ?? {}) as { message?: unknown; code?: unknown; error?: unknown };
    if (WORDS.test(String(message)) || code === DEFERRED) this.wanted.update(first => first ?? address);
    else if (cause) this.notice(cause, address);
  }
}
