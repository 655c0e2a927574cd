import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { AccountService } from './account.service.ts';
import { VendorSignIn } from './vendor-sign-in.service.ts';

/** Milliseconds. When a token is refused that is newer, something else is wrong. */
const FRESH = 60_000;

/** The session at the Crow cloud. It runs out without a word, also while a panel is open. */
@Injectable({ providedIn: 'root' })
export class CrowSession {
  private readonly account = inject(AccountService);
  private readonly signIn = inject(VendorSignIn);
  private readonly store = inject(Store);
  private last?: { refused: string; time: number; token: Promise<string | undefined> } | undefined;

  /** What takes the place of a refused token. Undefined when the cloud doesn't take the stored password: it is tried once, or the account is blocked. */
  async renew(refused: string): Promise<string | undefined> {
    const stored = await this.store.get('access_token');
    if (stored !== refused) return stored ?? undefined;
    if (this.last?.refused !== refused) {
      if (this.last && Date.now() - this.last.time < FRESH) return undefined;
      this.last = { refused, time: Date.now(), token: this.ask() };
    }
    return this.last.token;
  }

  private async ask(): Promise<string | undefined> {
    const user = await this.account.current();
    const result = user && (await this.signIn.crow(user));
    if (result && 'token' in result) return result.token;
    if (result?.failure === 'failed') this.last = undefined; // the cloud has not decided
    return undefined;
  }
}
