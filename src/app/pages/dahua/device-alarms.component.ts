/*
 * Shows a channel's alarms in a modal, with a selector for the day above them. The selector emits
 * today when it starts; that fills the signal and creates the view that reads the day. The loop
 * tracks the start of the day, so choosing another one replaces the view instead of changing its
 * range, and a late answer for the old day has nowhere to appear.
 */
import { Component, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import type { DateRange } from './date-range.ts';
import { DateSelectorComponent } from './date-selector.component.ts';
import { DayAlarmsComponent } from './day-alarms.component.ts';

/** What a channel of a camera has noticed, day by day. */
@Component({
  selector: 'app-device-alarms',
  template: `
    <app-modal-frame [heading]="'DAHUA_DEVICE_ALARMS' | tp">
      <ion-button slot="bar" [attr.aria-label]="'UPDATE' | tp" (click)="alarms()?.reload()">
        <ion-icon slot="icon-only" name="refresh" aria-hidden="true" />
      </ion-button>
      <div class="page-body">
        <date-selector [settingsEnabled]="false" (dateSelect)="days.set([$event])" />
        <!-- each day is read by a view of its own: none shows another day's alarms -->
        @for (day of days(); track day.startDate.getTime()) {
          <app-day-alarms [device]="device()" [channelId]="channelId()" [range]="day" />
        }
      </div>
    </app-modal-frame>
  `,
  imports: [DateSelectorComponent, DayAlarmsComponent, IonButton, IonIcon, ModalFrameComponent, TranslatePipe],
})
export class DeviceAlarmsComponent {
  readonly own = ownModal();

  readonly device = input.required<DahuaDevice>();
  readonly channelId = input.required<string>();

  /** Only the chosen day, in a list: see the template. */
  protected readonly days = signal<readonly DateRange[]>([]);
  /**
   * Missing until the selector has emitted, hence the "?." in the template. After a change of day
   * it points to the new view, so the refresh button reloads the day on show.
   */
  protected readonly alarms = viewChild(DayAlarmsComponent);
}
