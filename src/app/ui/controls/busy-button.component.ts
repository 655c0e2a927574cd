import { Component, booleanAttribute, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** The main button of a form. While its work runs, it turns and can't be tapped again. */
@Component({
  selector: 'app-busy-button',
  template: `
    <ion-button expand="block" [class.is-busy]="busy()" [type]="type()" [form]="form()" [color]="color()" [fill]="fill()" [disabled]="disabled() || busy()">
      <ng-content />
      @if (busy()) {
        <ion-spinner name="crescent" [attr.aria-label]="'PLEASE_WAIT' | tp" />
      }
    </ion-button>
  `,
  styles: `
    /* A tap on the disabled button must not count as a click on this component. */
    :host {
      display: block;
      pointer-events: none;
    }
    ion-button:not(.button-disabled) {
      pointer-events: auto;
    }
    /* As wide as the fields above it. */
    ion-button {
      margin-inline: 0;
      font-size: inherit;
    }
    /* A button without a frame stands among texts. */
    ion-button.button-clear {
      --padding-start: 8px;
      --padding-end: 8px;
      margin: 0;
    }
  `,
  imports: [IonButton, IonSpinner, TranslatePipe],
})
export class BusyButtonComponent {
  readonly busy = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly type = input<'button' | 'submit'>('button');
  /** The form or its id, when the button stands outside of it. */
  readonly form = input<string | HTMLFormElement>();
  readonly color = input<string>();
  readonly fill = input<'clear' | 'outline' | 'solid'>();
}
