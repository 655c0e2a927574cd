import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addIcons } from 'ionicons';
import { cloudOfflineOutline, timeOutline } from 'ionicons/icons';
import { shownBriefly } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import type { IconName } from '#ui/pictures/icons';

addIcons({ cloudOfflineOutline, timeOutline }); // others are fetched when they show: without a connection they wouldn't

/** In place of what could not be read, or above what is old. */
@Component({
  selector: 'app-load-failed',
  template: `
    <div
      class="blank"
      [class]="since() || isOdd() ? 'is-warning' : 'is-armed'"
      [class.in-card]="inCard()"
      [attr.role]="since() || isOdd() ? 'status' : 'alert'"
    >
      @if (isOdd()) {
        <ion-icon name="alert-circle" aria-hidden="true" />
        <span>{{ 'SOME_NOT_SHOWN' | tp }}</span>
      } @else if (since(); as time) {
        <ion-icon name="time-outline" aria-hidden="true" />
        <span>{{ 'STATE_READ_AT' | tp }} {{ shownBriefly(time) }}</span>
      } @else {
        <ion-icon [name]="icon()" aria-hidden="true" />
        <span>{{ text() ?? (inCard() ? 'SOMETHING_WRONG' : 'FAILED_CONNECT') | tp }}</span>
      }
      @if (!isOdd()) {
        <app-busy-button fill="outline" [busy]="isBusy()" (click)="retry.emit()">{{ action() | tp }}</app-busy-button>
      }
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
    .in-card > app-busy-button {
      margin: 0 0 0 auto;
    }
    .in-card > ion-icon {
      font-size: 24px;
    }
  `,
  imports: [BusyButtonComponent, IonIcon, TranslatePipe],
})
export class LoadFailedComponent {
  readonly text = input<TextKey>();
  /** When the old state was read that still shows. */
  readonly since = input<Date>();
  readonly icon = input<IconName>('cloud-offline-outline');
  /** The word on the button. */
  readonly action = input<TextKey>('RETRY');
  /** Stands in a card, and takes no more room than a row. */
  readonly inCard = input(false, { transform: booleanAttribute });
  /** Some records can't be understood: trying again wouldn't help. */
  readonly isOdd = input(false, { transform: booleanAttribute });
  /** It is being tried again. */
  readonly isBusy = input(false);
  readonly retry = output();

  protected readonly shownBriefly = shownBriefly;
}
