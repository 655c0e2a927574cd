import { Injectable, inject } from '@angular/core';
import type { ProviderReply } from '#platform/network/provider-sign-in';
import { AccountService } from '#core/accounts/account.service';
import { AppleIdentity } from '#core/accounts/apple-identity';
import { AuthService } from '#core/accounts/auth.service';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { LoginProvider, type AccountRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { mentions } from '#core/texts/failure-text';

/** What an account can be linked with. */
export type OtherProvider = Exclude<LoginProvider, 'password'>;

const NAMES = { [LoginProvider.GOOGLE]: 'GOOGLE', [LoginProvider.APPLE]: 'APPLE' } as const;

/** Lets the signed-in user also sign in with Google or Apple. Nobody else is signed in on the way. */
@Injectable({ providedIn: 'root' })
export class AccountLinking {
  private readonly account = inject(AccountService);
  private readonly apple = inject(AppleIdentity);
  private readonly auth = inject(AuthService);
  private readonly logger = inject(LoggerService);

  /** Tells how it went. Without a wait before the chooser: a browser opens its window only right after the tap. */
  async link(provider: OtherProvider, user: AccountRecord): Promise<void> {
    try {
      const isLinked = await (provider === LoginProvider.GOOGLE ? this.linkGoogle(user) : this.linkApple(user));
      if (!isLinked) return this.logger.say('ERROR', 2000, 'top');
      const { email, provider: providers } = await this.account.change({ provider: await this.auth.getAssignedProviders() }, user);
      void this.logger.addLogItem(`ACCOUNT_LINKED_WITH_${NAMES[provider]}`, { info: email, providers });
      this.logger.say('SUCCESSFUL_ACCOUNT_LINKING', 2000, 'top');
    } catch (error) {
      this.logger.tell(error, 'ERROR', 2000, 'top');
    }
  }

  private async linkGoogle({ email }: AccountRecord): Promise<boolean> {
    const reply = await this.auth.signInWithGoogle();
    return reply?.email === email && this.linkWith(LoginProvider.GOOGLE, reply);
  }

  private async linkApple({ email }: AccountRecord): Promise<boolean> {
    const reply = await this.auth.signInWithApple();
    return !!reply && (await this.apple.of(reply)).email === email && this.linkWith(LoginProvider.APPLE, reply);
  }

  /** When an earlier try did it, and its answer got lost, the backend says so to the next one. */
  private linkWith(provider: OtherProvider, reply: ProviderReply): Promise<boolean> {
    const link = async () => {
      await this.auth.linkEmailByProviderToAccount(provider, reply).catch(error => {
        if (!mentions(error, 'auth/provider-already-linked')) throw error;
      });
      return true;
    };
    return carryOutOnce()(link, link);
  }
}
