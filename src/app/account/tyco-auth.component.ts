import { Component, DestroyRef, computed, inject, input, signal, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TypedSignIn, type TycoSignIn } from '#core/accounts/typed-sign-in';
import { TYCO_SIGN_IN_WORDS } from '#core/accounts/vendor-tokens';
import { oneAtATime } from '#core/changing/one-at-a-time';
import type { AccountRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import type { Meanings } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { requiredText } from '#ui/fields/required-text';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { NEW_PASSWORD_WORDS, TycoAccount, RESET_WORDS } from './tyco-account.ts';
import { TycoNewPasswordComponent } from './tyco-new-password.component.ts';
import { VendorPasswordComponent } from './vendor-password.component.ts';

type View = 'checking' | 'unchecked' | 'not-found' | 'suspended' | 'sign-in' | 'set-password' | 'reset';

const VIEWS = { verified: 'sign-in', registered: 'set-password', suspended: 'suspended' } as const;

const OTHER_WORDS: Meanings = [[[], 'SOMETHING_WRONG', 2000]];

/** Signs in to a PowerManage server. Each server has accounts of its own, which belong to the e-mail address. */
@Component({
  selector: 'app-tyco-auth',
  templateUrl: './tyco-auth.component.html',
  styleUrl: '../ui/frames/form-modal.css',
  providers: [TycoAccount],
  imports: [
    ModalFrameComponent,
    BusyButtonComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonSpinner,
    LoadFailedComponent,
    ReactiveFormsModule,
    TranslatePipe,
    TycoNewPasswordComponent,
    VendorPasswordComponent,
  ],
})
export class TycoAuthComponent implements OnInit {
  readonly own = ownModal<TycoSignIn>();
  private readonly account = inject(TycoAccount);
  private readonly destroyRef = inject(DestroyRef);
  private readonly logger = inject(LoggerService);
  private readonly signIn = inject(TypedSignIn);

  readonly user = input.required<AccountRecord>();
  /** The server's host. */
  readonly sU = input.required<string>();
  /** The version of its interface. */
  readonly sV = input.required<number>();

  /** The panel for which the user signs in; its name is shown. */
  readonly panel = input<string>();

  protected readonly view = signal<View>('checking');
  protected readonly work = oneAtATime<'auth' | 'register' | 'send' | 'save'>();
  protected readonly email = computed(() => this.user().email);
  private readonly server = computed(() => ({ url: this.sU(), apiVersion: this.sV() }));

  protected readonly authenticateForm = new FormGroup({ tycoPw: requiredText() });
  protected readonly accessCodeForm = new FormGroup({ email_access_code: requiredText(), newPw: requiredText(), confirmNewPw: requiredText() });

  ngOnInit(): void {
    void this.checkInteractiveUser();
  }

  protected async checkInteractiveUser(): Promise<void> {
    this.view.set('checking');
    try {
      const found = await this.account.find(this.email(), this.server());
      this.log(`INTERACTIVE_CHECK${found ? `: ${found.pru_status.toUpperCase()}` : ''}`, { user: found });
      const view = found ? VIEWS[found.pru_status] : 'not-found';
      if (!view) throw new Error(`Unknown status: ${found?.pru_status}`);
      this.view.set(view);
    } catch (error) {
      this.log('INTERACTIVE_CHECK_ERROR', { error }, 'error');
      this.view.set('unchecked');
    }
    if (this.view() === 'set-password') await this.registrateIU();
  }

  /** The server mails a code, with which the first password is set. */
  protected registrateIU(): Promise<void> {
    return this.work.run('register', async () => {
      try {
        await this.account.register(this.email(), this.server());
        this.log('INTERACTIVE_REG_SUCC_EMAIL_SENT');
        this.view.set('set-password');
      } catch (error) {
        this.view.set('not-found');
        this.tell('INTERACTIVE_REG_ERROR', error, OTHER_WORDS);
      }
    });
  }

  protected forgotPassword(): Promise<void> {
    return this.work.run('send', async () => {
      try {
        await this.account.requestReset(this.email(), this.server());
      } catch (error) {
        return this.tell('INTERACTIVE_PW_RESET_ERROR', error, RESET_WORDS);
      }
      this.log('INTERACTIVE_PW_RESET_SENT');
      this.authenticateForm.reset();
      this.view.set('reset'); // it says that the mail is on its way
    });
  }

  /** Sets the new password. */
  protected async checkAccessCode(): Promise<void> {
    const { email_access_code, newPw, confirmNewPw } = this.accessCodeForm.getRawValue();
    if (this.accessCodeForm.invalid) return;
    if (newPw !== confirmNewPw) return this.logger.say('PW_NOT_MATCH', 2000);
    await this.work.run('save', async () => {
      try {
        await this.account.setPassword(this.email(), this.server(), email_access_code, newPw);
      } catch (error) {
        return this.tell('INTERACTIVE_VERIFIED_ERROR', error, NEW_PASSWORD_WORDS);
      }
      this.logger.say('AUTHENTICATE_WITH_NEW_PW', 3500);
      // The server has the new password by now, whatever happens to the record: the next sign-in writes it again.
      await this.signIn.keepTycoPassword(this.user(), newPw).then(
        () => this.log('INTERACTIVE_VERIFIED_SUCC'),
        error => void this.logger.handleError(error),
      );
      this.accessCodeForm.reset();
      this.view.set('sign-in');
    });
  }

  protected async auth(): Promise<void> {
    if (this.authenticateForm.invalid) return;
    await this.work.run('auth', async () => {
      try {
        const signedIn = await this.signIn.tyco(this.user(), this.server(), this.authenticateForm.getRawValue().tycoPw);
        this.log('INTERACTIVE_AUTH_SUCC');
        if (!this.destroyRef.destroyed) await this.own.close(signedIn);
      } catch (error) {
        this.tell('INTERACTIVE_AUTH_ERROR', error, TYCO_SIGN_IN_WORDS);
      }
    });
  }

  protected async cancel(): Promise<void> {
    await this.own.close();
  }

  private log(title: string, more = {}, type: 'info' | 'error' = 'info'): void {
    void this.logger.addLogItem(title, { ...more, email: this.email(), sU: this.sU(), sV: this.sV() }, type);
  }

  private tell(title: string, error: unknown, words: Meanings): void {
    this.log(title, { error }, 'error');
    this.logger.explain(error, words);
  }
}
