import { Component, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { Clipboard } from '#platform/phone/clipboard';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** A text to copy into the phone's own settings. */
@Component({
  selector: 'app-copy-field',
  template: `
    <ion-input fill="outline" labelPlacement="floating" readonly [label]="label()" [value]="value()">
      <button slot="end" type="button" class="icon-button" [attr.aria-label]="'COPY' | tp" (click)="clipboard.write(value())">
        <ion-icon name="copy-outline" aria-hidden="true" />
      </button>
    </ion-input>
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
      text-align: start;
    }
    /* In one line, because people compare it with what their phone lists. */
    ion-input {
      font-size: min(var(--app-text-body), 5vw);
    }
  `,
  imports: [IonIcon, IonInput, TranslatePipe],
})
export class CopyFieldComponent {
  protected readonly clipboard = inject(Clipboard);
  readonly label = input.required<string>();
  readonly value = input.required<string>();
}
