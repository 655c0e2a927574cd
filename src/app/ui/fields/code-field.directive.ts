import { Directive } from '@angular/core';

/** The field for a code of a panel: hidden, typed with the number keys, and not emptied when somebody corrects it. */
@Directive({
  selector: 'ion-input[codeField]',
  host: { fill: 'outline', 'label-placement': 'floating', type: 'password', inputmode: 'numeric', autocomplete: 'off', 'clear-on-edit': 'false' },
})
export class CodeFieldDirective {}
