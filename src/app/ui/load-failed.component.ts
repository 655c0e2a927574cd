import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import type { IconName } from './icons.ts';

/** In place of what could not be read. */
@Component({
  selector: 'app-load-failed',
  template: `
    <div class="blank is-armed" [class.in-card]="inCard()" role="alert">
      <ion-icon [name]="icon()" aria-hidden="true" />
      <span>{{ text() ?? (inCard() ? 'SOMETHING_WRONG' : 'FAILED_CONNECT') | tp }}</span>
      <ion-button fill="outline" (click)="retry.emit()">{{ action() | tp }}</ion-button>
    </div>
  `,
  styles: `
    .in-card {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      padding: 12px 16px;
      text-align: start;
    }
    .in-card > span {
      flex: 1 0 min(9rem, 100% - 36px);
    }
    .in-card > ion-button {
      margin: 0 0 0 auto;
    }
    .in-card > ion-icon {
      font-size: 24px;
    }
  `,
  imports: [IonButton, IonIcon, TranslatePipe],
})
export class LoadFailedComponent {
  readonly text = input<TextKey>();
  readonly icon = input<IconName>('cloud-offline-outline');
  /** What helps. */
  readonly action = input<TextKey>('RETRY');
  /** Takes no more than a row. */
  readonly inCard = input(false, { transform: booleanAttribute });
  readonly retry = output();
}
