import { Injectable, inject } from '@angular/core';
import type { BackendUser } from '#platform/network/backend-auth';
import { AuthService } from '#core/accounts/auth.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { AppLog } from '#core/records/app-log';
import { LoginProvider, emptyAccount, type AccountRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { isOffline, mentions } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';

export interface NewAccount extends Pick<AccountRecord, 'email' | 'firstname' | 'lastname'> {
  password: string;
}

/** Makes accounts with an e-mail address and a password, also for those who have worked in the back office until now. */
@Injectable({ providedIn: 'root' })
export class Registration {
  private readonly auth = inject(AuthService);
  private readonly encryption = inject(EncryptionService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);
  private readonly carryOut = carryOutOnce();

  /** The user is told how it ended; true when the account can be used. */
  async register(account: NewAccount): Promise<boolean> {
    const { email, password } = account;
    this.log.set({ email });
    try {
      // The backend would take any length, but the account's record couldn't hold it.
      const firebasePassword = await this.encryption.encrypt(password);
      if (!firebasePassword) return this.refuse(this.tp.transform('PW_TOO_LONG'), 2500);
      const user = await this.carryOut(
        () => this.auth.registToFirebaseWithEmail(email, password),
        () => this.auth.firebaseAuth(email, password),
      ).catch(error => {
        if (!isTaken(error)) throw error;
        void this.logger.handleError(error);
        return this.takeOver(account);
      });
      return !!user && (await this.createRecord(user, account, firebasePassword));
    } catch (error) {
      void this.logger.handleError(error);
      return this.refuse(this.tp.transform(isOffline(error) ? 'FAILED_CONNECT' : 'SOMETHING_WRONG'), 3000);
    }
  }

  private async createRecord({ uid }: BackendUser, { email, firstname, lastname }: NewAccount, firebasePassword: string): Promise<true> {
    await this.auth.addUserToDb_v2({
      ...emptyAccount(),
      uid,
      active: true,
      email,
      provider: [LoginProvider.PASSWORD],
      firstname,
      lastname,
      firebasePassword,
    });
    this.logger.say('USER_SUCC_REG', 3000, 'top');
    void this.logger.addLogItem('USER_REGIST: PASSWORD', { email });
    return true;
  }

  /** For an address that is known already. If it has no account here, it belongs to the back office: then that password works here, too. */
  private async takeOver({ email, password }: NewAccount): Promise<BackendUser | undefined> {
    const provider = (await this.auth.checkLoginData(email)).data?.provider;
    if (provider?.length === 0) {
      try {
        return await this.auth.firebaseAuth(email, password);
      } catch (error) {
        if (isOffline(error)) throw error;
        void this.logger.handleError(error);
        void this.logger.addLogItem('USER_ALREADY_REGISTERED_IN_BO', { email, provider });
        const isBlocked = mentions(error, 'too-many-requests');
        this.refuse(this.tp.transform(isBlocked ? 'LOGIN_TEMP_BLOCKED_RESET_PW' : 'USER_ALREADY_REGISTERED_IN_BO_v2'), 12000);
        return undefined;
      }
    }
    void this.logger.addLogItem('USER_ALREADY_REGISTERED', { email, provider });
    const reason = !provider || provider.includes(LoginProvider.PASSWORD) ? 'USER_ALREADY_REGISTERED_v3' : 'USER_ALREADY_REGISTERED_v2';
    this.refuse(email + this.tp.transform(reason), 2500);
    return undefined;
  }

  private refuse(message: string, duration: number): false {
    this.logger.showToast(message, duration, 'top');
    return false;
  }
}

const isTaken = (error: unknown): boolean => String((error as { code?: unknown }).code).includes('email-already');
