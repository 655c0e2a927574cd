import { Component, inject, input } from '@angular/core';
import { Validators, type FormControl } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { PasswordFieldComponent } from './password-field.component.ts';
import { requiredText } from './required-text.ts';
import { ValidationPatterns } from './validation-patterns.ts';

/** For each of the two fields. Whether both hold the same is checked when the form is sent. */
export const newPassword = () => requiredText(Validators.pattern(ValidationPatterns.password));

/** A new password for the account of this app, what it must be like, and the same once more. */
@Component({
  selector: 'app-new-password',
  template: `
    <app-password-field autocomplete="new-password" [control]="password()" [label]="label() | tp" [errorText]="'PW_REQUIREMENTS' | tp">
      <button slot="end" type="button" class="icon-button" [attr.aria-label]="'INFORMATION' | tp" (click)="showPwInfo()">
        <ion-icon name="information-circle-outline" aria-hidden="true" />
      </button>
    </app-password-field>
    <app-password-field
      autocomplete="new-password"
      [control]="again()"
      [label]="againLabel() | tp"
      [errorText]="(password().valid ? 'PW_NOT_MATCH' : 'PW_REQUIREMENTS') | tp"
    />
  `,
  styles: `
    /* The fields lie in the grid of the form around this component. */
    :host {
      display: contents;
    }
  `,
  imports: [IonIcon, PasswordFieldComponent, TranslatePipe],
})
export class NewPasswordComponent {
  private readonly logger = inject(LoggerService);

  readonly password = input.required<FormControl<string>>();
  readonly again = input.required<FormControl<string>>();
  readonly label = input<TextKey>('PASSWORD');
  readonly againLabel = input<TextKey>('CONFIRM_PW');

  protected showPwInfo(): void {
    this.logger.say('PW_REQUIREMENTS', 7500, 'top');
  }
}
