import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { AuthService } from './auth.service.ts';
import type { AccountRecord } from './records.ts';

/** The signed-in user's own account record, in the backend and on this phone. */
@Injectable({ providedIn: 'root' })
export class AccountService {
  private readonly auth = inject(AuthService);
  private readonly store = inject(Store);

  /** As this phone knows it; null when nobody is signed in. */
  current(): Promise<AccountRecord | null> {
    return this.store.get('user');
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
