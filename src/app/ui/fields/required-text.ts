import { FormControl, Validators, type ValidatorFn } from '@angular/forms';

/** A text that a form can't do without. */
export const requiredText = (...more: ValidatorFn[]) => new FormControl('', { nonNullable: true, validators: [Validators.required, ...more] });
