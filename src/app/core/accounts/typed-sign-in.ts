import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import type { AccountRecord } from '#core/records/records';
import { AccountService } from './account.service.ts';
import { EncryptionService } from './encryption.service.ts';
import { VendorSignIn, type Server } from './vendor-sign-in.service.ts';
import { VendorTokens } from './vendor-tokens.ts';

export interface CrowSignIn {
  updatedUser: AccountRecord;
  token: string;
}

export interface TycoSignIn {
  updatedUser: AccountRecord;
  uToken: string;
}

export interface HubSignIn {
  updatedUser: AccountRecord;
  aToken: string;
  rToken: string;
  uId: string;
}

/**
 * Signs in to the vendors' clouds with a password that was just typed. When the cloud takes it, it is kept in the account's
 * record, and only then the token here; what fails before changes nothing. The given record gets the new password, too.
 */
@Injectable({ providedIn: 'root' })
export class TypedSignIn {
  private readonly account = inject(AccountService);
  private readonly encryption = inject(EncryptionService);
  private readonly signIn = inject(VendorSignIn);
  private readonly store = inject(Store);
  private readonly tokens = inject(VendorTokens);

  async crow(user: AccountRecord, password: string): Promise<CrowSignIn> {
    const token = await this.tokens.crow(user.email, password);
    const updatedUser = await this.keep(user, { crowPassword: await this.encryption.encrypt(password) });
    await this.store.set('access_token', token);
    return { updatedUser, token };
  }

  async tyco(user: AccountRecord, server: Server, password: string): Promise<TycoSignIn> {
    const uToken = await this.tokens.tyco(server, user.email, password);
    const updatedUser = await this.keepTycoPassword(user, password);
    await this.signIn.storeUserToken(server.url, uToken);
    return { updatedUser, uToken };
  }

  async hub(user: AccountRecord, password: string): Promise<HubSignIn> {
    const ajaxPassword = await this.encryption.sha256hash(password);
    const tokens = await this.tokens.hub(user.email, ajaxPassword);
    const updatedUser = await this.keep(user, { ajaxPassword });
    await this.store.write(tokens);
    return { updatedUser, aToken: tokens.ajaxToken, rToken: tokens.ajaxRefreshToken, uId: tokens.ajaxUID };
  }

  async keepTycoPassword(user: AccountRecord, password: string): Promise<AccountRecord> {
    return this.keep(user, { tycoPassword: await this.encryption.encrypt(password) });
  }

  private async keep(user: AccountRecord, password: Partial<AccountRecord>): Promise<AccountRecord> {
    return Object.assign(user, await this.account.change(password, user));
  }
}
