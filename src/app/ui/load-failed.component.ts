import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';

/** In place of what could not be read. */
@Component({
  selector: 'app-load-failed',
  template: `
    <div class="blank is-armed" [class.in-card]="inCard()" role="alert">
      <ion-icon name="cloud-offline-outline" aria-hidden="true" />
      <span>{{ text() ?? (inCard() ? 'SOMETHING_WRONG' : 'FAILED_CONNECT') | tp }}</span>
      <ion-button fill="outline" (click)="retry.emit()">{{ 'RETRY' | tp }}</ion-button>
    </div>
  `,
  styles: `
    .in-card {
      grid-template-columns: auto 1fr auto;
      align-items: center;
      padding: 4px 16px 16px;
      justify-items: start;
      text-align: start;
    }
    .in-card > ion-icon {
      font-size: 24px;
    }
  `,
  imports: [IonButton, IonIcon, TranslatePipe],
})
export class LoadFailedComponent {
  readonly text = input<TextKey>();
  /** Takes no more than a row. */
  readonly inCard = input(false, { transform: booleanAttribute });
  readonly retry = output();
}
