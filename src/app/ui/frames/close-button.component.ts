import { Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** The cross in a header: `<app-close-button (click)="leave()" />` inside `ion-buttons`. */
@Component({
  selector: 'app-close-button',
  template: `<ion-button [attr.aria-label]="'CLOSE' | tp"><ion-icon slot="icon-only" name="close" aria-hidden="true" /></ion-button>`,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [IonButton, IonIcon, TranslatePipe],
})
export class CloseButtonComponent {}
