import { Component, input } from '@angular/core';
import type { FormControl } from '@angular/forms';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { PasswordFieldComponent } from '#ui/fields/password-field.component';

/** A password for a vendor's cloud. Without auto-fill: the phone would fill in this app's password, or store the typed one in its place. */
@Component({
  selector: 'app-vendor-password',
  template: ` <app-password-field class="required" autocomplete="off" [control]="control()" [label]="label() | tp" [errorText]="'FIELD_REQUIRED' | tp" /> `,
  imports: [PasswordFieldComponent, TranslatePipe],
})
export class VendorPasswordComponent {
  readonly control = input.required<FormControl<string>>();
  readonly label = input.required<TextKey>();
}
