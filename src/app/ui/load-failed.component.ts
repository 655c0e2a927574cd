import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';

/** In place of what could not be read. */
@Component({
  selector: 'app-load-failed',
  template: `
    <div class="blank is-armed" role="alert">
      <ion-icon name="cloud-offline-outline" aria-hidden="true" />
      <span>{{ text() | tp }}</span>
      <ion-button fill="outline" (click)="retry.emit()">{{ 'RETRY' | tp }}</ion-button>
    </div>
  `,
  imports: [IonButton, IonIcon, TranslatePipe],
})
export class LoadFailedComponent {
  readonly text = input<TextKey>('FAILED_CONNECT');
  readonly retry = output();
}
