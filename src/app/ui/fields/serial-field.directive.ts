import { Directive } from '@angular/core';

/** The field for what is printed on a device, like its serial number: the phone neither corrects nor remembers it. */
@Directive({
  selector: 'ion-input[serialField]',
  host: { fill: 'outline', 'label-placement': 'floating', autocomplete: 'off', autocapitalize: 'characters', spellcheck: 'false' },
})
export class SerialFieldDirective {}
