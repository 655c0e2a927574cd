import { Component, input } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { NameFieldDirective } from '#ui/fields/name-field.directive';
import { PasswordFieldComponent } from '#ui/fields/password-field.component';
import { requiredText } from '#ui/fields/required-text';
import { SerialFieldDirective } from '#ui/fields/serial-field.directive';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import { MacSeparatorDirective } from './mac-separator.directive.ts';

const required = (pattern = /\S/) => requiredText(Validators.pattern(pattern));

/** What a Crow panel asks of those who add it. */
export const crowPanelForm = () =>
  new FormGroup({ mac: required(ValidationPatterns.mac), name: required(), remoteAccessPassword: required(), userCode: required() });
export type CrowPanelForm = ReturnType<typeof crowPanelForm>;

@Component({
  selector: 'app-crow-panel-fields',
  template: `
    <ng-container [formGroup]="form()">
      <ion-input serialField macSeparator class="required" formControlName="mac" [label]="'MAC_ADDRESS' | tp" />
      <ion-input nameField class="required" formControlName="name" [label]="'PANEL_NAME' | tp" />
      <app-password-field class="required" autocomplete="off" [control]="form().controls.remoteAccessPassword" [label]="'REMOTE_ACCESS_PW' | tp" />
      <app-password-field class="required" autocomplete="off" inputmode="numeric" [control]="form().controls.userCode" [label]="'USER_CODE' | tp" />
    </ng-container>
  `,
  styles: `
    :host {
      display: grid;
      gap: 16px;
    }
  `,
  imports: [IonInput, MacSeparatorDirective, NameFieldDirective, PasswordFieldComponent, ReactiveFormsModule, SerialFieldDirective, TranslatePipe],
})
export class CrowPanelFieldsComponent {
  readonly form = input.required<CrowPanelForm>();
}
