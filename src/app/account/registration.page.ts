import { Component, DestroyRef, inject, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { Device } from '#platform/phone/device';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { Navigation } from '#core/screen/navigation';
import { ThemeService } from '#core/screen/theme.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { EmailFieldComponent } from '#ui/fields/email-field.component';
import { NewPasswordComponent, newPassword } from '#ui/fields/new-password.component';
import { requiredText } from '#ui/fields/required-text';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import { AccountHeadComponent } from './account-head.component.ts';
import { Registration } from './registration.ts';

/** A new account with an e-mail address and a password. */
@Component({
  selector: 'app-registration',
  templateUrl: './registration.page.html',
  styleUrl: './account.css',
  imports: [
    AccountHeadComponent,
    BusyButtonComponent,
    EmailFieldComponent,
    IonButton,
    IonCheckbox,
    IonContent,
    IonInput,
    NewPasswordComponent,
    ReactiveFormsModule,
    TranslatePipe,
  ],
})
export class RegistrationPage {
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly navigation = inject(Navigation);
  private readonly registration = inject(Registration);
  private readonly tp = inject(TranslatePipe);

  /** The user's name in the older app, if the page's address holds it. It is only shown. */
  protected readonly norvane1_username = usernameOf(inject(ActivatedRoute));
  protected readonly keyboardIsVisible = signal(false);
  protected readonly regForm = new FormGroup({
    email: requiredText(Validators.pattern(ValidationPatterns.email)),
    password: newPassword(),
    passwordConfirm: newPassword(),
    firstname: requiredText(),
    lastname: requiredText(),
    terms: new FormControl(false, { nonNullable: true, validators: Validators.requiredTrue }),
  });

  /** Registering twice would tell people that their new address is taken. */
  protected readonly work = oneAtATime<'register'>();

  constructor() {
    void inject(ThemeService).setTheme();
    inject(DestroyRef).onDestroy(inject(Device).onKeyboard(isVisible => this.keyboardIsVisible.set(isVisible)));
  }

  protected registration_v2(): Promise<void> {
    return this.work.run('register', () => this.register());
  }

  private async register(): Promise<void> {
    const { email, password, passwordConfirm, firstname, lastname } = this.regForm.getRawValue();
    if (password !== passwordConfirm) {
      this.logger.say('PW_NOT_MATCH', 1500, 'top');
      return;
    }
    await this.logger.presentLoading(this.tp.transform('PLEASE_WAIT'));
    const isDone = await this.registration.register({ email: email.toLowerCase(), password, firstname, lastname });
    await this.logger.dismissLoading();
    if (isDone) await this.navigateToLoginPage();
  }

  protected async termsModal(): Promise<void> {
    const { TermsAndConditionsPage } = await import('./terms-and-conditions.page.ts');
    await this.modals.open(TermsAndConditionsPage, {}, { cssClass: 'almostFullSizeModal' });
  }

  protected async navigateToLoginPage(): Promise<void> {
    await this.navigation.toRoot('/login');
  }
}

function usernameOf({ snapshot: { queryParamMap } }: ActivatedRoute): string | null {
  return queryParamMap.get('pin') && queryParamMap.get('username');
}
