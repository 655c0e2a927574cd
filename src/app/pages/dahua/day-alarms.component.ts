import { Component, inject, input, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { FirebaseService } from '#core/firebase.service';
import { load } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { TranslatePipe } from '#core/translate.pipe';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { LoadedDirective } from '#ui/loaded.directive';
import { alarmsOf, lookOf, type ChannelAlarm, type DahuaEventRecord } from './channel-alarms.ts';
import { platformTimes, type DateRange } from './date-range.ts';

/** What a channel has noticed on some days: the platform knows one part, the backend another. */
@Component({
  selector: 'app-day-alarms',
  template: `
    <ng-container *appLoaded="alarms; let found">
      @if (!found.isComplete) {
        <div class="note is-warning" role="status">
          <ion-icon name="alert-circle" aria-hidden="true" /><span>{{ 'SOME_ALARMS_MISSING' | tp }}</span>
        </div>
      }
      @if (found.list.length) {
        <ion-card>
          @for (alarm of found.list; track $index) {
            @let look = lookOf(alarm.type);
            <ion-item>
              <span slot="start" class="row-icon" [class]="look?.state"><ion-icon [name]="look?.icon ?? 'warning'" aria-hidden="true" /></span>
              <ion-label>
                <h3>{{ look ? (look.text | tp) : tp.word(alarm.type) }}</h3>
                <p>{{ nameAndTime(alarm) }}</p>
              </ion-label>
            </ion-item>
          }
        </ion-card>
      } @else if (found.isComplete) {
        <div class="blank"><ion-icon name="checkmark-done-outline" aria-hidden="true" />{{ 'DAHUA_NO_ALARMS' | tp }}</div>
      }
    </ng-container>
  `,
  styles: '.note { margin: 12px 16px }',
  imports: [IonCard, IonIcon, IonItem, IonLabel, LoadedDirective, TranslatePipe],
})
export class DayAlarmsComponent implements OnInit {
  private readonly devices = inject(DahuaDevicesService);
  private readonly firebase = inject(FirebaseService);
  private readonly logger = inject(LoggerService);
  protected readonly tp = inject(TranslatePipe);

  readonly device = input.required<DahuaDevice>();
  readonly channelId = input.required<string>();
  readonly range = input.required<DateRange>();

  protected readonly lookOf = lookOf;
  protected readonly alarms = load(
    () => this.read(),
    error => void this.logger.handleError(error),
  );
  readonly reload = (): Promise<void> => this.alarms.run();

  ngOnInit(): void {
    void this.reload();
  }

  /** One source is enough to show something. */
  private async read(): Promise<{ list: ChannelAlarm[]; isComplete: boolean }> {
    const range = this.range();
    const { deviceId } = this.device();
    const [platform, backend] = await Promise.allSettled([
      this.devices.ask(sdk => sdk.getAlarmMessage(deviceId, this.channelId(), ...platformTimes(range), null, null)),
      this.firebase.getDahuaDeviceAlarms<DahuaEventRecord>(deviceId),
    ]);
    const failures = [platform, backend].flatMap(result => (result.status === 'rejected' ? [result.reason as unknown] : []));
    if (failures.length > 1) throw failures[0];
    for (const failure of failures) void this.logger.handleError(failure);
    const alarms = platform.status === 'fulfilled' ? platform.value.alarms : [];
    const events = backend.status === 'fulfilled' ? backend.value : [];
    return { list: alarmsOf(range, alarms, events), isComplete: !failures.length };
  }

  protected nameAndTime({ name, localDate }: ChannelAlarm): string {
    const isOneDay = this.range().startDate.toDateString() === this.range().endDate.toDateString();
    return [name, isOneDay ? localDate.slice(11) : localDate].filter(Boolean).join(' · ');
  }
}
