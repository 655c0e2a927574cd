import { Component, input, output } from '@angular/core';
import { ReactiveFormsModule, type FormControl } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { VendorPasswordComponent } from './vendor-password.component.ts';

/** A new password for a PowerManage server, with the code that the server has mailed for it. */
@Component({
  selector: 'app-tyco-new-password',
  template: `
    <ion-input
      class="required"
      fill="outline"
      labelPlacement="floating"
      autocomplete="one-time-code"
      autocapitalize="none"
      [formControl]="code()"
      [label]="'ACCESS_CODE' | tp"
      [errorText]="'FIELD_REQUIRED' | tp"
    />
    <app-vendor-password [control]="password()" [label]="label()" />
    <app-vendor-password [control]="again()" [label]="againLabel()" />
    <div class="mail">
      <span>{{ 'DIDNT_RECEIVE_EMAIL' | tp }}</span>
      <app-busy-button fill="clear" [busy]="work() === 'send'" [disabled]="!!work()" (click)="sendAgain.emit()">{{ 'SEND_AGAIN' | tp }}</app-busy-button>
    </div>
  `,
  styles: `
    /* The fields lie in the grid of the form around this component. */
    :host {
      display: contents;
    }
    .mail {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: end;
      gap: 0 4px;
      font-size: var(--app-text-small);
    }
  `,
  imports: [BusyButtonComponent, IonInput, ReactiveFormsModule, TranslatePipe, VendorPasswordComponent],
})
export class TycoNewPasswordComponent {
  readonly code = input.required<FormControl<string>>();
  readonly password = input.required<FormControl<string>>();
  readonly again = input.required<FormControl<string>>();
  readonly label = input.required<TextKey>();
  readonly againLabel = input.required<TextKey>();
  /** What the form is doing. */
  readonly work = input<string>();
  readonly sendAgain = output();
}
