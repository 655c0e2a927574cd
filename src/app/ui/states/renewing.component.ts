import { Component, input } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { shownBriefly } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** What stands below is old, and the new answer is on its way. It takes no room, since mostly it is gone in a moment. */
@Component({
  selector: 'app-renewing',
  template: `
    <div role="status">
      <ion-spinner name="dots" aria-hidden="true" />
      @if (since(); as time) {
        <span>{{ 'STATE_READ_AT' | tp }} {{ shownBriefly(time) }}</span>
      } @else {
        <span>{{ 'PLEASE_WAIT' | tp }}</span>
      }
    </div>
  `,
  styles: `
    /* Empty, so that the distances of what stands above and below it become one. */
    :host {
      display: block;
      position: sticky;
      top: 24px;
      z-index: 2;
      pointer-events: none;
    }
    div {
      position: absolute;
      inset-inline: 16px;
      display: flex;
      align-items: center;
      gap: 8px;
      width: fit-content;
      margin-inline: auto;
      padding: 4px 14px;
      border-radius: 16px;
      background: var(--ion-color-alwaysDark);
      box-shadow: var(--app-shadow-high);
      color: #ffffff;
      font-size: var(--app-text-small);
      font-variant-numeric: tabular-nums;
      transform: translateY(-50%);
    }
    ion-spinner {
      flex: none;
      width: 24px;
      height: 24px;
      color: inherit;
    }
  `,
  imports: [IonSpinner, TranslatePipe],
})
export class RenewingComponent {
  /** Missing when only a part of it had come. */
  readonly since = input<Date>();

  protected readonly shownBriefly = shownBriefly;
}
