import { Component, computed, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Announcer } from '#core/screen/announcer';
import { tycoTime, shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PanelWarningComponent } from '#ui/states/panel-warning.component';
import { placeOf } from '#panel/events/tyco-alarms';
import { ControlContext } from '../control-context.ts';
import { DashboardCardComponent } from './dashboard-card.component.ts';
import { PanelWarnings } from './panel-warnings.ts';

@Component({
  selector: 'app-alarms-card',
  template: `
    <app-dashboard-card heading="ALARMS" icon="alert" page="alarms" [waitsFor]="[warnings.alarms]" [isEmpty]="!alarms()?.length">
      <div class="chips whole">
        @for (alarm of alarms(); track $index) {
          <button type="button" class="chip is-armed" (click)="context.openPage('alarms')">
            <ion-icon name="alert-circle-outline" aria-hidden="true" />
            <app-panel-warning [lines]="[alarm.place]" [text]="alarm.text" [partitions]="alarm.partitions" />
          </button>
        }
      </div>
    </app-dashboard-card>
  `,
  imports: [DashboardCardComponent, IonIcon, PanelWarningComponent],
})
export class AlarmsCardComponent {
  protected readonly context = inject(ControlContext);
  private readonly tp = inject(TranslatePipe);
  protected readonly warnings = inject(PanelWarnings);

  protected readonly alarms = computed(() => {
    const state = this.warnings.alarms.state();
    if (state.status !== 'ready') return undefined;
    return state.value.map(alarm => ({
      place: [placeOf(alarm, this.tp), alarm.datetime && timeOf(tycoTime(alarm.datetime))].filter(Boolean).join(' · '),
      text: this.tp.word(alarm.alarm_type),
      partitions: alarm.partitions,
    }));
  });

  constructor() {
    inject(Announcer).sayNew(computed(() => this.alarms()?.map(({ text, place }) => `${text}: ${place}`)));
  }
}

const timeOf = (time: Date) => shownTime(time, 'HH:mm · MMM dd');
