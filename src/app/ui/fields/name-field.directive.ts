import { Directive } from '@angular/core';

/** The field for a name that people give to something of theirs: `<ion-input nameField formControlName="name" …>`. */
@Directive({
  selector: 'ion-input[nameField]',
  host: { fill: 'outline', 'label-placement': 'floating', autocomplete: 'off', autocapitalize: 'sentences' },
})
export class NameFieldDirective {}
