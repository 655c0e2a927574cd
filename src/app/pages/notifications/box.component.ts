import { Component, ElementRef, input, viewChild } from '@angular/core';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { savedAtOnce } from '#ui/controls/saved-at-once';

/** A check box that is saved with the tap on it, as `app-switch` does it. */
@Component({
  selector: 'app-box',
  template: ` <ion-checkbox labelPlacement="end" justify="start" (ionChange)="saved.change($event.detail.checked)"><ng-content /></ion-checkbox> `,
  styles: `
    ion-checkbox::part(label) {
      margin-inline-start: 12px;
    }
  `,
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonCheckbox],
})
export class BoxComponent {
  private readonly box = viewChild.required(IonCheckbox, { read: ElementRef<HTMLIonCheckboxElement> });

  readonly value = input.required<boolean>();
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(isOn: boolean) => Promise<unknown>>();

  protected readonly saved = savedAtOnce(
    this.value,
    isOn => this.command()(isOn),
    isOn => (this.box().nativeElement.checked = isOn),
  );
}
