import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { AuthService } from './auth.service.ts';
import type { AccountRecord } from './records.ts';

/** Whose sign-in was completed in this run of the app. A reload keeps it, a new start doesn't. */
const SIGNED_IN = 'signed-in';

/** The signed-in user's own account record, in the backend and on this phone. */
@Injectable({ providedIn: 'root' })
export class AccountService {
  private readonly auth = inject(AuthService);
  private readonly store = inject(Store);

  /** As this phone knows it; null when nobody is signed in. A remembered record alone lets nobody in. */
  async current(): Promise<AccountRecord | null> {
    const user = await this.store.get('user');
    return user && user.uid === sessionStorage.getItem(SIGNED_IN) ? user : null;
  }

  /** The sign-in is complete. */
  async begin(user: AccountRecord): Promise<void> {
    sessionStorage.setItem(SIGNED_IN, user.uid);
    await this.store.set('user', user);
  }

  /** Nobody is signed in here any more. The record may stay, for who is to be remembered. */
  end(): void {
    sessionStorage.removeItem(SIGNED_IN);
  }

  /** Somebody was signed in here until `end` or, in another tab, a logout or another person's sign-in. */
  get hasBegun(): boolean {
    return !!sessionStorage.getItem(SIGNED_IN);
  }

  /**
   * Changes these fields in the backend first, then here. Nothing is changed when the backend can't be reached, nor when
   * somebody else than `owner` uses the phone by now.
   */
  async change(fields: Partial<AccountRecord>, owner?: AccountRecord): Promise<AccountRecord> {
    const user = await this.current();
    if (!user || (owner && owner.uid !== user.uid)) throw new Error('The user is not signed in');
    const changed = await this.auth.updateUserInDb_v2(user.uid, fields);
    if ((await this.current())?.uid === user.uid) await this.store.set('user', changed);
    return changed;
  }
}
