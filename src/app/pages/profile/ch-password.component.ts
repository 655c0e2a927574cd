import { Component, inject, input } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { SteadyClock } from '#platform/steady-clock';
import { AuthService } from '#core/accounts/auth.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { Tries } from '#core/changing/tries';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { LogoutService } from '#core/signed-in/logout.service';
import { meaningOf, type Meanings } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { NewPasswordComponent, newPassword } from '#ui/fields/new-password.component';
import { PasswordFieldComponent } from '#ui/fields/password-field.component';
import { requiredText } from '#ui/fields/required-text';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';

const FAILURES: Meanings = [
  [['auth/too-many-requests'], 'LOGIN_TEMP_BLOCKED_RESET_PW', 6000],
  [['auth/wrong-password'], 'CURRENT_PW_INVALID', 2500],
  [['auth/invalid-credential'], 'CURRENT_PW_INVALID', 2500],
  [[], 'SOMETHING_WRONG', 2500],
];

/** Milliseconds for which silencing the other phones is tried. Later it could meet one that has the new password by then. */
const PATIENCE = 30_000;

/** Changes the password of the user's account. Afterwards people sign in with the new one. */
@Component({
  selector: 'app-ch-password',
  template: `
    <app-modal-frame [heading]="'CHANGE_PASSWORD' | tp" [formGroup]="chForm" [save]="changePw">
      <app-password-field [control]="chForm.controls.oldPw" [label]="'CURRENT_PW' | tp" [errorText]="'FIELD_REQUIRED' | tp" />
      <app-new-password label="NEW_PASSWORD" againLabel="CONFIRM_NEW_PW" [password]="chForm.controls.password" [again]="chForm.controls.passwordConfirm" />
      <p>{{ 'NEW_PW_PHONES' | tp }}</p>
    </app-modal-frame>
  `,
  imports: [ModalFrameComponent, NewPasswordComponent, PasswordFieldComponent, ReactiveFormsModule, TranslatePipe],
})
export class ChPasswordComponent {
  readonly own = ownModal();
  private readonly auth = inject(AuthService);
  private readonly clock = inject(SteadyClock);
  private readonly encryption = inject(EncryptionService);
  private readonly firebase = inject(FirebaseService);
  private readonly logger = inject(LoggerService);
  private readonly logout = inject(LogoutService);
  private readonly tries = inject(Tries);

  readonly email = input.required<string>();

  protected readonly chForm = new FormGroup({
    password: newPassword(),
    passwordConfirm: newPassword(),
    /** An old password needn't fit today's pattern. */
    oldPw: requiredText(),
  });
  private readonly carryOut = carryOutOnce();
  /** The new password was sent, and nobody knows yet whether it counts. */
  private isInDoubt = false;

  protected readonly changePw = async (): Promise<void> => {
    const { password, passwordConfirm, oldPw } = this.chForm.getRawValue();
    if (password !== passwordConfirm) return this.logger.say('PW_NOT_MATCH', 2500, 'top');
    let areOthersSilent = false;
    try {
      const encrypted = await this.encryption.encrypt(password);
      // The backend would take any length, but the account's record couldn't hold it.
      if (!encrypted) return this.logger.say('PW_TOO_LONG', 2500, 'top');
      areOthersSilent = await this.change(oldPw, password, encrypted);
    } catch (error) {
      const { text, duration } = meaningOf(error, FAILURES);
      return this.logger.tell(error, text, duration, text === 'LOGIN_TEMP_BLOCKED_RESET_PW' ? 'bottom' : 'top');
    }
    void this.logger.addLogItem('USER_FB_PW_CHANGED');
    const [text, duration] = areOthersSilent ? (['PW_CHANGED', 4000] as const) : (['PW_CHANGED_BUT_PHONES', 10_000] as const);
    await this.logout.logout({ text, duration, position: 'top' });
  };

  /** Whatever can fail comes before the change. Answers false when other phones may go on getting alarms. */
  private async change(oldPw: string, password: string, encrypted: string): Promise<boolean> {
    const email = this.email();
    const signInWithNew = () => this.auth.firebaseAuth(email, password);
    const { uid } = await this.auth.firebaseAuth(email, oldPw).catch(error => {
      if (!this.isInDoubt) throw error;
      return signInWithNew();
    });
    if (!(await this.auth.getUserFromDbByEmail_v2(email))) throw new Error('The account has no record');
    this.isInDoubt = true;
    await this.carryOut(() => this.firebase.changePassword(password), signInWithNew);
    const end = this.clock.now() + PATIENCE;
    const forget = async () => {
      await this.firebase.forgetPhones(email);
      return true;
    };
    if (!(await this.tries.until(() => this.clock.now() < end, forget))) return false;
    // It may fail: the next sign-in writes the password into the record.
    await this.firebase.updateUserPwInAuthentications_v2(uid, encrypted).catch(error => this.logger.handleError(error));
    return true;
  }
}
