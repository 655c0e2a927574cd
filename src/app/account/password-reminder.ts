import { Injectable, inject } from '@angular/core';
import { SETTINGS } from '#platform/settings';
import { AuthService } from '#core/accounts/auth.service';
import { AppLog } from '#core/records/app-log';
import { LoginProvider } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';
import { isOffline } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { ValidationPatterns } from '#ui/fields/validation-patterns';

/** A mail with which people choose a new password for their account. */
@Injectable({ providedIn: 'root' })
export class PasswordReminder {
  private readonly auth = inject(AuthService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  async forgotPw(): Promise<void> {
    const answer = await this.overlays.presentInputs(
      this.tp.transform('FORGOT_PASSWORD').toUpperCase(),
      { email: { text: this.tp.transform('EMAIL'), isEmail: true } },
      { message: this.tp.transform('FORGOT_PASSWORD_INFO'), accept: ({ email }) => this.isAddress(email), ok: 'SEND' },
    );
    if (!answer) return;
    await this.logger.presentLoading(this.tp.transform('PLEASE_WAIT'));
    await this.sendPassword(clean(answer.email));
    await this.logger.dismissLoading();
  }

  private isAddress(email: string): boolean {
    const isValid = ValidationPatterns.email.test(clean(email));
    if (!isValid) this.tell(1500, 'INVALID_EMAIL');
    return isValid;
  }

  private async sendPassword(email: string): Promise<void> {
    this.log.set({ email });
    try {
      const { data } = await this.auth.checkLoginData(email);
      if (!data) {
        this.logger.showToast(`${this.tp.transform('EMAIL_NOT_SENT')}. ${email} ${this.tp.transform('IS_NOT_FOUND')}`, 4000, 'top');
        this.notSent(email, 'NOT_FOUND_IN_OUR_DB');
      } else if (!data.provider?.includes(LoginProvider.PASSWORD)) {
        this.tell(5000, 'EMAIL_NOT_SENT', 'FORGOT_PW_NOT_AVAILABLE');
        this.notSent(email, 'FORGOT_PW_NOT_AVAILABLE', data.provider ?? []);
      } else {
        await this.send(email);
      }
    } catch (error) {
      void this.logger.handleError(error);
      this.tell(3000, 'EMAIL_NOT_SENT', isOffline(error) ? 'FAILED_CONNECT' : 'SOMETHING_WRONG');
    } finally {
      this.log.set({ email: '' });
    }
  }

  private async send(email: string): Promise<void> {
    this.tell(2000, 'SENDING_EMAIL');
    try {
      if (await this.auth.sendGridResetPw(email)) {
        void this.logger.addLogItem('FBASE_PW_RESET_SENT', { email, brand: SETTINGS.brand });
        this.tell(5000, 'EMAIL_SENT', 'CHECK_SPAM_FOLDER');
      } else {
        this.notSent(email, 'ELSE');
        this.tell(2000, 'EMAIL_NOT_SENT');
      }
    } catch (error) {
      this.notSent(email, error);
      this.tell(2000, 'SOMETHING_WRONG');
    }
  }

  private notSent(email: string, error: unknown, userProviders?: string[]): void {
    void this.logger.addLogItem('ERROR_FBASE_PW_RESET_NOT_SENT', { email, ...(userProviders && { userProviders }), brand: SETTINGS.brand, error }, 'error');
  }

  private tell(duration: number, ...sentences: TextKey[]): void {
    this.logger.showToast(sentences.map(key => this.tp.transform(key)).join('. '), duration, 'top');
  }
}

const clean = (email: string): string => email.trim().toLowerCase();
