import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Shown } from '#core/reading/load';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** Reads what a modal shows anew: `<app-refresh-button slot="bar" [of]="networks" />`. */
@Component({
  selector: 'app-refresh-button',
  template: `
    <ion-button [disabled]="of().isReading()" [attr.aria-label]="'RELOAD' | tp" (click)="of().run()">
      <ion-icon slot="icon-only" name="refresh" aria-hidden="true" />
    </ion-button>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [IonButton, IonIcon, TranslatePipe],
})
export class RefreshButtonComponent {
  readonly of = input.required<Shown<unknown>>();
}
