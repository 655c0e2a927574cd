import { Injectable, inject } from '@angular/core';
import type { Server } from '#core/accounts/vendor-sign-in.service';
import { VendorTokens } from '#core/accounts/vendor-tokens';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { TycoFunctions, type InteractiveUser } from '#core/homes/tyco-functions';
import type { Meanings } from '#core/texts/failure-text';
import { SdkService } from '#sdk/sdk.service';

/** Why a server sends no code for a new password. */
export const RESET_WORDS: Meanings = [
  [['UserIsSuspended'], 'USER_IS_SUSPENDED', 2000],
  [['UserTemporaryBlocked'], 'LOGIN_TEMP_BLOCKED', 2000],
  [[], 'SOMETHING_WRONG', 2000],
];
/** Why it doesn't take the code, or the new password. */
export const NEW_PASSWORD_WORDS: Meanings = [
  [['minLength:8'], 'PW_REQUIREMENTS_2', 6000],
  [['reset_password_code', 'incorrect'], 'INCORRECT_ACCESS_CODE', 3000],
  [['BadRequestParams', 'new_password'], 'PW_REQUIREMENTS_2', 6000],
  [[], 'SOMETHING_WRONG', 2500],
];

/**
 * A person's account on a PowerManage server, up to its first or next password. Each view provides its own: it remembers a try
 * whose answer is missing, for the next one.
 */
@Injectable()
export class TycoAccount {
  private readonly functions = inject(TycoFunctions);
  private readonly sdk = inject(SdkService);
  private readonly tokens = inject(VendorTokens);
  private readonly carryOut = carryOutOnce();
  /** The server is known to have the account. */
  private isThere = false;

  /** Undefined when there is none. */
  async find(email: string, server: Server): Promise<InteractiveUser | undefined> {
    const found = await this.functions.getInteractiveUser(email, server.url);
    this.isThere = !!found;
    return found;
  }

  /** The server mails a code, with which the first password is set. */
  async register(email: string, server: Server): Promise<void> {
    const send = () => this.sdk.registInteractiveUser({ ...server, body: { email } });
    // After a lost answer a new account proves that the mail went out. One that was there before proves nothing.
    await (this.isThere ? send() : this.carryOut(send, () => this.find(email, server)));
    this.isThere = true;
  }

  /** The server mails a code, with which another password is set. */
  async requestReset(email: string, server: Server): Promise<void> {
    await this.sdk.resetPwTyco({ ...server, body: { email } });
  }

  async setPassword(email: string, server: Server, code: string, password: string): Promise<void> {
    const body = { reset_password_code: code, new_password: password, app_id: 'xxxx' };
    await this.carryOut(
      () => this.sdk.resetPwCompleteTyco({ ...server, body }),
      () => this.tokens.tyco(server, email, password),
    );
  }
}
