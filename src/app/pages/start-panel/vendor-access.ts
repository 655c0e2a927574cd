import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { VendorSignIn, type SignedIn } from '#core/accounts/vendor-sign-in.service';
import type { AccountRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import type { TycoEntry } from './panel-list-entry.ts';

/**
 * The user's tokens at the vendors' clouds: the stored ones, else new ones by a silent sign-in. What a cloud refused isn't
 * tried again while the page lives: some block an account after a few wrong passwords.
 */
@Injectable()
export class VendorAccess {
  private readonly account = inject(AccountService);
  private readonly logger = inject(LoggerService);
  private readonly store = inject(Store);
  private readonly vendors = inject(VendorSignIn);
  private readonly refusals = new Map<string, SignedIn>();

  constructor() {
    this.vendors.reconsider();
  }

  async crow(): Promise<SignedIn> {
    const token = await this.store.get('access_token');
    return token ? { token } : this.signIn('crow', user => this.vendors.crow(user));
  }

  /** The session has run out, and when it was renewed, the stored password was refused or missing. */
  async endCrow(): Promise<void> {
    this.refusals.set('crow', { failure: 'refused' });
    await this.store.remove('access_token');
  }

  /** The password goes only to servers of systems that the user has joined. `stale`: a token that the server has refused. */
  async tyco({ server, hasJoined }: TycoEntry, stale?: string): Promise<SignedIn> {
    const token = await this.vendors.userTokenOf(server.url);
    if (token && token !== stale) return { token };
    return hasJoined ? this.signIn(server.url, user => this.vendors.tyco(user, server)) : { failure: 'no-password' };
  }

  async hub(): Promise<SignedIn> {
    const token = await this.store.get('ajaxToken');
    const result = token ? { token } : await this.signIn('hub', user => this.vendors.hub(user));
    if ('failure' in result && result.failure === 'too-many-requests') this.logger.say('REQUESTS_EXCEEDED', 4000);
    return result;
  }

  /** The user asks again: a cloud that was only overloaded may answer now. */
  reconsider(): void {
    for (const [cloud, refusal] of this.refusals) if ('failure' in refusal && refusal.failure === 'too-many-requests') this.refusals.delete(cloud);
  }

  private async signIn(cloud: string, ask: (user: AccountRecord) => Promise<SignedIn>): Promise<SignedIn> {
    const refusal = this.refusals.get(cloud);
    if (refusal) return refusal;
    const user = await this.account.current();
    const result = user ? await ask(user) : ({ failure: 'failed' } as const);
    if ('error' in result) void this.logger.handleError(result.error);
    if ('failure' in result && (result.failure === 'refused' || result.failure === 'too-many-requests')) this.refusals.set(cloud, result);
    return result;
  }
}
