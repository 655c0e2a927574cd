import { Injectable, inject } from '@angular/core';
import type { BackendUser } from '#platform/network/backend-auth';
import { Store } from '#platform/store';
import { AppleIdentity } from '#core/accounts/apple-identity';
import { AuthService } from '#core/accounts/auth.service';
import { LoginProvider } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { SignIn } from './sign-in-completion.ts';

/**
 * Signing in with Google and Apple, up to the backend's yes. An address that signs in with a password only is turned away
 * before the backend hears of it: it would drop that password for good.
 */
@Injectable({ providedIn: 'root' })
export class ProviderLogin {
  private readonly apple = inject(AppleIdentity);
  private readonly auth = inject(AuthService);
  private readonly logger = inject(LoggerService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  /** Undefined when nobody was signed in; the user knows why. With `only`, no other address is let in. */
  async signInWithGoogle_v2(only?: string): Promise<SignIn | undefined> {
    const reply = await this.auth.signInWithGoogle().catch(error => this.tell(error));
    if (!reply) return undefined;
    const { idToken, accessToken, email } = reply;
    const user = await this.signIn(LoginProvider.GOOGLE, email, () => this.auth.onGoogleLoginSuccess(idToken, accessToken), only);
    return user && { user, email: user.email ?? email!, method: 'GOOGLE', rememberMe: true };
  }

  async signInWithApple_v2(only?: string): Promise<SignIn | undefined> {
    if (!(await this.store.get('hiddenAppleAccountDialog'))) {
      await this.store.set('hiddenAppleAccountDialog', true);
      await this.logger.presentConfirmALert(this.tp.transform('WARNING_v2').toUpperCase(), this.tp.transform('HIDDEN_APPLE_ID'), true);
    }
    const reply = await this.auth.signInWithApple().catch(error => this.tell(error));
    if (!reply) return undefined;
    const { email, fullName = {} } = await this.apple.of(reply);
    if (!email) {
      this.logger.showToast(`${this.tp.transform('SOMETHING_WRONG')}. ${this.tp.transform('REMOVE_APPLE_ID_ACCESS')}`, 4000, 'top');
      return undefined;
    }
    const user = await this.signIn(LoginProvider.APPLE, email, () => this.auth.onAppleLoginSuccess(reply.idToken), only);
    const { givenName = '', middleName = '', familyName = '', namePrefix = '', nameSuffix = '' } = fullName;
    const name = { firstname: givenName, lastname: middleName + familyName + namePrefix + nameSuffix };
    return user && { user, email: user.email ?? email, method: 'APPLE', rememberMe: true, name };
  }

  private async signIn(
    provider: LoginProvider,
    email: string | undefined,
    atBackend: () => Promise<BackendUser>,
    only = email,
  ): Promise<BackendUser | undefined> {
    if (email?.toLowerCase() !== only?.toLowerCase()) {
      this.logger.say('AUTH_FAIL', 2000, 'top');
      return undefined;
    }
    await this.logger.presentLoading(this.tp.transform('PLEASE_WAIT_MORE'));
    try {
      if (!email) throw new Error('The provider told no address');
      return (await this.checkExistingEmail(email, provider)) ? undefined : await atBackend();
    } catch (error) {
      return this.tell(error);
    }
  }

  private readonly tell = (error: unknown) => this.logger.tell(error, 'SOMETHING_WRONG', 3000, 'top');

  /** True when this address can't sign in with the provider. The user has been told then. */
  async checkExistingEmail(address: string, triedProvider: LoginProvider): Promise<boolean> {
    const email = address.toLowerCase();
    const { data } = await this.auth.checkLoginData(email).catch(error => {
      void this.logger.addLogItem('CHECK_LOGIN_DATA_CF_ERROR', { error, email }, 'error');
      throw error;
    });
    const userProviders = data?.provider ?? [];
    if (!data || userProviders.includes(triedProvider)) return false;
    if (userProviders.length) {
      void this.logger.addLogItem('USER_ALREADY_REGISTERED_W_DIFF_PROVIDER', { email, triedProvider, userProviders });
      await this.refuse(email + this.tp.transform('USER_ALREADY_REGISTERED_v2'));
      return true;
    }
    if (!data.isEmployee) return false;
    void this.logger.addLogItem('USER_ALREADY_REGISTERED_IN_BO', { email, data });
    await this.refuse(`${email} ${this.tp.transform('USER_ALREADY_REGISTERED_IN_BO')}`);
    return true;
  }

  private async refuse(message: string): Promise<void> {
    await this.logger.dismissLoading();
    await this.logger.presentConfirmALert(this.tp.transform('ERROR').toUpperCase(), message, true, this.tp.transform('ACCOUNT_ALREADY_EXISTS'));
  }
}
