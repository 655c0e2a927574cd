import { Component, computed, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PanelWarningComponent } from '#ui/states/panel-warning.component';
import { placeOf } from '#panel/events/tyco-alarms';
import { ControlContext } from '../control-context.ts';
import { DashboardCardComponent } from './dashboard-card.component.ts';
import { PanelWarnings } from './panel-warnings.ts';

@Component({
  selector: 'app-troubles-card',
  template: `
    <app-dashboard-card heading="TROUBLES" icon="warning" page="troubles" [waitsFor]="[warnings.troubles]" [isEmpty]="!troubles()?.length">
      <div class="chips">
        @for (trouble of troubles(); track $index) {
          <button type="button" class="chip" (click)="context.openPage('troubles')">
            <ion-icon name="warning-outline" aria-hidden="true" />
            <app-panel-warning [lines]="[trouble.place]" [text]="trouble.text" [partitions]="trouble.partitions" />
          </button>
        }
      </div>
    </app-dashboard-card>
  `,
  imports: [DashboardCardComponent, IonIcon, PanelWarningComponent],
})
export class TroublesCardComponent {
  protected readonly context = inject(ControlContext);
  private readonly tp = inject(TranslatePipe);
  protected readonly warnings = inject(PanelWarnings);

  protected readonly troubles = computed(() => {
    const state = this.warnings.troubles.state();
    if (state.status !== 'ready') return undefined;
    return state.value.map(trouble => ({ place: placeOf(trouble, this.tp), text: this.tp.word(trouble.trouble_type), partitions: trouble.partitions }));
  });
}
