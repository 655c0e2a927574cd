import { Component, inject, input, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators, type AbstractControl, type ValidationErrors } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { CodeFieldDirective } from '#ui/fields/code-field.directive';
import { NameFieldDirective } from '#ui/fields/name-field.directive';
import { requiredText } from '#ui/fields/required-text';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { isTaken, type AccessCodes } from './access-codes.service.ts';

/** Makes a new access code. Answers true when there is one. */
@Component({
  selector: 'app-access-code-add-update',
  template: `
    <app-modal-frame word="ADD" [heading]="'ADD_ACCESS_CODE' | tp" [about]="form.value.name" [formGroup]="form" [save]="addAc">
      <ion-input
        nameField
        class="required"
        formControlName="name"
        [label]="'NAME' | tp"
        [placeholder]="'SELECT_A_NAME' | tp"
        [helperText]="'AC_NAME_INFO' | tp"
      />
      @for (code of codeFields; track code.name) {
        <ion-input
          codeField
          class="required"
          labelPlacement="stacked"
          placeholder="****"
          [formControlName]="code.name"
          [label]="code.label | tp"
          [errorText]="code.error | tp"
        />
      }
    </app-modal-frame>
  `,
  imports: [CodeFieldDirective, IonInput, ModalFrameComponent, NameFieldDirective, ReactiveFormsModule, TranslatePipe],
})
export class AccessCodeAddUpdatePage implements OnInit {
  readonly own = ownModal<true>();
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);

  readonly codes = input.required<AccessCodes>();

  protected readonly codeFields = [
    { name: 'accessCode', label: 'ACCESS_CODE', error: 'CODE_4_6_DIGIT' },
    { name: 'accessCodeConfirm', label: 'ACCESS_CODE_CONFIRM', error: 'CODES_NOT_MATCH' },
  ] as const;
  protected readonly form = new FormGroup({
    name: requiredText(),
    accessCode: requiredText(Validators.pattern(ValidationPatterns.accessCode)),
    accessCodeConfirm: requiredText(isSameAsCode),
  });
  private add?: ReturnType<AccessCodes['adding']>;

  ngOnInit(): void {
    this.add = this.codes().adding();
    const { accessCode, accessCodeConfirm } = this.form.controls;
    accessCode.valueChanges.subscribe(() => accessCodeConfirm.updateValueAndValidity());
  }

  protected readonly addAc = async (): Promise<void> => {
    const { name, accessCode: password } = this.form.getRawValue();
    try {
      if (!(await this.add!({ name, password }))) return this.logger.say('NO_FREE_CODE_ID', 3000);
    } catch (error) {
      if (!isTaken(error)) throw error;
      this.logger.markTold(error);
      await this.logger.presentConfirmALert(this.tp.transform('FAILED_SAVE_AC'), this.tp.transform('CODE_ALREADY_USE'), true);
      return;
    }
    this.logger.say('CODE_ADDED');
    await this.own.close(true);
  };
}

const isSameAsCode = ({ value, parent }: AbstractControl): ValidationErrors | null => (value === parent?.get('accessCode')?.value ? null : { differs: true });
