import { Component, DestroyRef, computed, inject, input, signal, type OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonInput } from '@ionic/angular/ion-input';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { EncryptionService } from '#core/accounts/encryption.service';
import { TypedSignIn, type HubSignIn } from '#core/accounts/typed-sign-in';
import { VendorTokens } from '#core/accounts/vendor-tokens';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { oneAtATime } from '#core/changing/one-at-a-time';
import type { AccountRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';
import { failureText } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { TranslateService } from '#core/texts/translate.service';
import { SdkService } from '#sdk/sdk.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { requiredText } from '#ui/fields/required-text';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { VendorPasswordComponent } from './vendor-password.component.ts';

/** Which account the hub's cloud has for the address: none, one whose codes are awaited, or a usable one. */
type HubAccount = 'CHECKING' | 'UNCHECKED' | 'NO' | 'NOT_CONFIRMED' | 'CONFIRMED' | 'RESET_PW';

const phone = () => requiredText(Validators.pattern(ValidationPatterns.phone));

/** Signs in to the hub's cloud. With `ajaxUID` it only asks for the codes that confirm a new phone number. */
@Component({
  selector: 'app-ajax-auth',
  templateUrl: './ajax-auth.component.html',
  styleUrl: '../ui/frames/form-modal.css',
  imports: [
    ModalFrameComponent,
    BusyButtonComponent,
    IonButton,
    IonFooter,
    IonInput,
    IonSpinner,
    LoadFailedComponent,
    ReactiveFormsModule,
    TranslatePipe,
    VendorPasswordComponent,
  ],
})
export class AjaxAuthComponent implements OnInit {
  readonly own = ownModal<HubSignIn | 'SUCCESS_PHONE_CONFIRM'>();
  private readonly destroyRef = inject(DestroyRef);
  private readonly encryption = inject(EncryptionService);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly sdk = inject(SdkService);
  private readonly signIn = inject(TypedSignIn);
  private readonly tokens = inject(VendorTokens);
  private readonly tp = inject(TranslatePipe);
  private readonly translate = inject(TranslateService);
  private readonly carryOut = carryOutOnce();

  readonly user = input.required<AccountRecord>();
  readonly ajaxUID = input<string>();
  readonly aToken = input<string>();
  protected readonly email = computed(() => this.user().email);

  protected readonly ajaxUser = signal<HubAccount>('CHECKING');
  /** The cloud has an account for the address: then the form for a new one must not say that there is none. */
  protected readonly isKnown = signal(false);
  /** The number to which the last code went. */
  protected readonly phoneNumber = signal('');
  protected readonly work = oneAtATime<'auth' | 'register' | 'confirm' | 'send'>();
  /** All views share it. */
  protected readonly authenticateForm = new FormGroup({
    ajaxPw: requiredText(),
    confirmAjaxPw: requiredText(),
    phoneNumber: phone(),
    confirmPhoneNumber: phone(),
    /** The code from the mail alone is enough for a new password: the phone may be lost. */
    phoneCode: new FormControl('', { nonNullable: true }),
    emailCode: requiredText(),
  });
  protected readonly fields = this.authenticateForm.controls;

  ngOnInit(): void {
    if (this.ajaxUID()) this.ajaxUser.set('NOT_CONFIRMED');
    else void this.checkUser();
  }

  protected async checkUser(): Promise<void> {
    this.ajaxUser.set('CHECKING');
    try {
      const isConfirmed = await this.isConfirmed();
      this.isKnown.set(true);
      this.ajaxUser.set(isConfirmed ? 'CONFIRMED' : 'NOT_CONFIRMED');
    } catch (error) {
      const text = failureText(error);
      if (text.includes('Account not found')) return this.ajaxUser.set('NO');
      this.ajaxUser.set('UNCHECKED');
      if (text.includes('requests per minute') && text.includes('exceeded')) this.logger.say('REQUESTS_EXCEEDED', 4000);
    }
  }

  /** Fails when there is no account. */
  private async isConfirmed(): Promise<boolean> {
    const account = await this.sdk.getAccountByEmailOrPhone({ token: '', body: { email: this.email() } });
    return (account as { confirmed?: boolean }).confirmed === true;
  }

  protected authenticate(): Promise<void> {
    return this.do('auth', async () => {
      const signedIn = await this.signIn.hub(this.user(), this.fields.ajaxPw.value);
      if (!this.destroyRef.destroyed) await this.own.close(signedIn);
    });
  }

  protected async registAjaxUser(): Promise<void> {
    const { ajaxPw, confirmAjaxPw, phoneNumber, confirmPhoneNumber } = this.authenticateForm.getRawValue();
    if (phoneNumber !== confirmPhoneNumber) return this.logger.say('PHONENUMBERS_NOT_MATCH', 2500);
    if (ajaxPw !== confirmAjaxPw) return this.logger.say('PW_NOT_MATCH', 2500);
    await this.do('register', () => this.register(phoneNumber));
  }

  private async register(phone: string): Promise<void> {
    const body = {
      login: this.email(),
      passwordHash: await this.encryption.sha256hash(this.fields.ajaxPw.value),
      phone,
      firstName: this.user().firstname,
      language: this.translate.get() || 'en',
      agreementVersion: 0,
      phoneValidationType: 'SMS',
    };
    const isNew = this.ajaxUser() === 'NO';
    // A `carryOutOnce` for each try: each sends new codes, maybe to another number, so none may stand for the next one.
    const { validationRequired } = await carryOutOnce()(
      async () => {
        const reply = (await this.sdk.createUserAjax({ body })) as { userId?: string; validationRequired?: boolean } | undefined;
        if (!reply?.userId) throw new Error('The reply names no user');
        return reply;
      },
      async () => isNew && { validationRequired: !(await this.isConfirmed()) },
    );
    this.phoneNumber.set(phone);
    this.empty('emailCode', 'phoneCode');
    this.ajaxUser.set(validationRequired === true ? 'NOT_CONFIRMED' : validationRequired === false ? 'CONFIRMED' : 'NO');
    if (validationRequired) this.logger.say('ACTIVATION_CODES_SENT', 2000);
  }

  /** Gets new codes: by registering once more, which needs the password, or by changing the phone number once more. */
  protected async sendAgain(): Promise<void> {
    const [userId, token] = [this.ajaxUID(), this.aToken()];
    if (!userId && !this.fields.ajaxPw.value) return this.ajaxUser.set('NO');
    const typed = await this.presentUserPhoneDialog();
    const newPhone = typed || this.phoneNumber();
    if (typed === undefined || !newPhone) return;
    await this.do('send', async () => {
      if (!userId) return this.register(newPhone);
      await this.sdk.changeUserPhone({ token: token ?? '', body: { userId, ajaxPwHash: this.user().ajaxPassword, newPhone } });
      this.phoneNumber.set(newPhone);
      this.empty('emailCode', 'phoneCode');
      this.logger.say('CODES_SENT', 2000);
    });
  }

  /** Undefined when it was cancelled; the empty text for the number that the codes went to before. */
  private async presentUserPhoneDialog(): Promise<string | undefined> {
    const answer = await this.overlays.presentInputs(
      this.tp.transform('PHONE_NUMBER_CONFIRM'),
      { phoneNumber: { text: this.tp.transform('PHONE_NUMBER'), isPhone: true } },
      {
        message: this.tp.transform('ENTER_PHONE_NUMBER'),
        accept: ({ phoneNumber }) => {
          const isRight = phoneNumber ? ValidationPatterns.phone.test(phoneNumber) : !!this.phoneNumber();
          if (!isRight) this.logger.say('ENTER_VALID_PHONE', 3000);
          return isRight;
        },
      },
    );
    return answer?.phoneNumber;
  }

  protected confirmRegistrationOrPhone(): Promise<void> {
    return this.do('confirm', async () => {
      const [userId, token] = [this.ajaxUID(), this.aToken()];
      const { phoneCode: phoneToken, emailCode: emailToken } = this.authenticateForm.getRawValue();
      const body = { email: this.email(), phoneToken, emailToken, ...(userId && { userId }) };
      await this.carryOut(
        () => this.sdk.contactInfoConfirmAjax({ ...(token && { token }), body }),
        async () => !userId && this.isConfirmed(),
      );
      if (userId) return this.destroyRef.destroyed ? undefined : this.own.close('SUCCESS_PHONE_CONFIRM');
      this.empty('ajaxPw');
      this.ajaxUser.set('CONFIRMED');
      this.logger.say('SUCCESSFUL_ACTIVATION', 1500);
    });
  }

  protected forgotPassword(): Promise<void> {
    return this.do('send', async () => {
      await this.sdk.resetPasswordAjax({ body: { phoneOrEmail: this.email() } });
      this.empty('ajaxPw', 'confirmAjaxPw', 'emailCode', 'phoneCode');
      this.ajaxUser.set('RESET_PW');
      this.logger.say('CODES_SENT', 2000);
    });
  }

  protected async resetPasswordConfirm(): Promise<void> {
    const { ajaxPw, confirmAjaxPw, phoneCode, emailCode: mailCode } = this.authenticateForm.getRawValue();
    if (ajaxPw !== confirmAjaxPw) return this.logger.say('PW_NOT_MATCH', 2500);
    await this.do('confirm', async () => {
      const newPw = await this.encryption.sha256hash(ajaxPw);
      await this.carryOut(
        () => this.sdk.resetPasswordConfirmAjax({ body: { phoneOrEmail: this.email(), phoneCode, mailCode, newPw } }),
        () => this.tokens.hub(this.email(), newPw),
      );
      this.empty('ajaxPw', 'confirmAjaxPw', 'emailCode', 'phoneCode');
      this.ajaxUser.set('CONFIRMED');
      this.logger.say('PW_CHANGED', 2500);
    });
  }

  protected async cancel(): Promise<void> {
    await this.own.close();
  }

  private do(name: 'auth' | 'register' | 'confirm' | 'send', action: () => Promise<void>): Promise<void> {
    return this.work.run(name, () => action().catch(error => this.logger.handleAjaxError(error)));
  }

  /** Empties these fields, and takes their error marks away. */
  private empty(...names: (keyof typeof this.fields)[]): void {
    for (const name of names) this.fields[name].reset();
  }
}
