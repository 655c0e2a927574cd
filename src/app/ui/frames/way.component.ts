import { Component, booleanAttribute, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import type { IconName } from '#ui/pictures/icons';

/** A row of a card that leads on: `<app-way icon="call" (click)="openPhones()">Emergency phones</app-way>`. */
@Component({
  selector: 'app-way',
  template: `
    <ion-item button detail="true" [disabled]="disabled()">
      <ion-icon slot="start" color="medium" [name]="icon()" aria-hidden="true" />
      <ion-label
        ><h2><ng-content /></h2
      ></ion-label>
    </ion-item>
  `,
  styles: `
    :host {
      display: block;
    }
    :host(:last-child) ion-item {
      --inner-border-width: 0;
    }
  `,
  host: { '[style.pointer-events]': "disabled() ? 'none' : null" },
  imports: [IonIcon, IonItem, IonLabel],
})
export class WayComponent {
  readonly icon = input.required<IconName>();
  /** It keeps its place, dimmed. */
  readonly disabled = input(false, { transform: booleanAttribute });
}
