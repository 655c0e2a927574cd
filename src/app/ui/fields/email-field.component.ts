import { Component, input } from '@angular/core';
import { ReactiveFormsModule, type FormControl } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** The e-mail address of an account. */
@Component({
  selector: 'app-email-field',
  template: `
    <ion-input
      fill="outline"
      labelPlacement="floating"
      type="email"
      inputmode="email"
      autocapitalize="none"
      [formControl]="control()"
      [autocomplete]="autocomplete()"
      [label]="'EMAIL' | tp"
      [errorText]="'INVALID_EMAIL' | tp"
    />
  `,
  styles: `
    :host {
      display: block;
    }
  `,
  imports: [IonInput, ReactiveFormsModule, TranslatePipe],
})
export class EmailFieldComponent {
  readonly control = input.required<FormControl<string>>();
  /** `off` where it is somebody else's address. */
  readonly autocomplete = input<'username' | 'off'>('username');
}
