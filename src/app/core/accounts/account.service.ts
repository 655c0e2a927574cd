import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { Tabs } from '#platform/tabs';
import type { AccountRecord } from '#core/records/records';
import { AuthService } from './auth.service.ts';
import { SessionService } from './session.service.ts';

/** Whose sign-in was completed in this run of the app. A reload keeps it, a new start doesn't. */
const SIGNED_IN = 'signed-in';

/** The signed-in user's own account record, in the backend and on this phone. */
@Injectable({ providedIn: 'root' })
export class AccountService {
  private readonly auth = inject(AuthService);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);
  private readonly tabs = inject(Tabs);

  constructor() {
    if (this.hasBegun) this.tabs.enter(); // it was reloaded
  }

  /** As this phone knows it; null when nobody is signed in. A remembered record alone lets nobody in. */
  async current(): Promise<AccountRecord | null> {
    const user = await this.store.get('user');
    return user && user.uid === sessionStorage.getItem(SIGNED_IN) ? user : null;
  }

  /** The sign-in is complete. */
  async begin(user: AccountRecord): Promise<void> {
    sessionStorage.setItem(SIGNED_IN, user.uid);
    this.tabs.enter();
    await this.store.set('user', user);
  }

  /** Nobody is signed in here any more. The record may stay, for who is to be remembered. */
  end(): void {
    sessionStorage.removeItem(SIGNED_IN);
    this.tabs.leave();
  }

  /**
   * Who comes back to the form, and isn't remembered, leaves nothing on the phone that opens anything. It is no logout: their
   * alarms, their call for help and what they have chosen stay with them. In other tabs they may go on.
   */
  async lock(): Promise<void> {
    // Once a session has ended in this run, its person's keys are gone: what is here now may be of somebody who signs in in another tab.
    if (this.session.ends || (await this.tabs.isAnotherUsed())) return;
    this.auth.leave();
    await this.session.lock();
  }

  /** Somebody else than this person has left something on the phone. */
  async isPhoneOfAnother(uid: string): Promise<boolean> {
    const { user, lastUser } = await this.store.read('user', 'lastUser');
    const before = user?.uid || lastUser;
    return !!before && before !== uid;
  }

  /** Somebody has signed in here, and `end` hasn't followed. Another tab may have logged them out since: ask `current`. */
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
