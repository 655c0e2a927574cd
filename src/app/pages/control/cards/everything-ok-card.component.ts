import { Component, computed, inject } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { Areas } from '../areas.service.ts';
import { ControlContext } from '../control-context.ts';
import { PanelWarnings } from './panel-warnings.ts';

/** Says that a PowerManage panel has neither alarms nor troubles, or that nobody knows. */
@Component({
  selector: 'app-everything-ok-card',
  template: `
    @if (isShown()) {
      <ion-card>
        @if (isWell()) {
          <ion-item lines="none">
            <span class="row-icon well"><ion-icon name="checkmark" aria-hidden="true" /></span>
            <h3 class="well">{{ 'EVERYTHING_OK' | tp }}<br />{{ 'NO_ACTIVE_WARNINGS' | tp }}</h3>
          </ion-item>
        } @else if (isWaiting()) {
          <ion-item lines="none" class="waiting"><ion-spinner name="dots" [attr.aria-label]="'PLEASE_WAIT' | tp" /></ion-item>
        } @else {
          <h2 class="card-title"><ion-icon name="warning" aria-hidden="true" />{{ 'ALARMS' | tp }}&nbsp;· {{ 'TROUBLES' | tp }}</h2>
          <app-load-failed
            inCard
            [since]="warnings.since()"
            [isOdd]="warnings.doubt() === 'odd'"
            [isBusy]="warnings.doubt() === 'retrying'"
            (retry)="warnings.read()"
          />
        }
      </ion-card>
    } @else if (isAwaited()) {
      <div class="blank awaited"><ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" /></div>
    }
  `,
  styles: `
    .well {
      color: var(--ion-color-success);
    }
    /* As high as the two lines that it stands for. */
    .waiting {
      --min-height: calc(2.7rem + 20px);
    }
  `,
  imports: [IonCard, IonIcon, IonItem, IonSpinner, LoadFailedComponent, TranslatePipe],
})
export class EverythingOkCardComponent {
  private readonly areas = inject(Areas);
  private readonly context = inject(ControlContext);
  protected readonly warnings = inject(PanelWarnings);

  /** What the server holds of a panel that it doesn't reach says nothing about now. */
  protected readonly isWell = computed(() => this.warnings.hasNone() && !this.areas.doubt());
  protected readonly isWaiting = computed(
    () => this.warnings.isWaiting() || (this.warnings.hasNone() && this.areas.doubt() === 'old' && this.areas.isReading()),
  );
  protected readonly isAwaited = computed(() => this.context.type() === 'tyco' && this.warnings.isAwaited());
  protected readonly isShown = computed(() => this.context.type() === 'tyco' && (this.isWell() || this.isWaiting() || this.warnings.isUnknown()));
}
