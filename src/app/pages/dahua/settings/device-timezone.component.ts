import { Component, inject, input, type OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { isSame } from '#core/records/changes';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import { cameraSetting } from './camera-setting.ts';
import { MonthDayComponent } from './month-day.component.ts';
import { RefreshButtonComponent } from './refresh-button.component.ts';
import { TIMEZONES } from './timezones.ts';

/** Summer time, for cameras that have none yet. */
const [START, END] = ['03-01 00:00:00', '11-01 00:00:00'];

/** Undefined for a text that names no day. */
const dayIn = (time: string): string | undefined => (/^(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01]) \d\d:\d\d:\d\d$/.test(time) ? time : undefined);

/** The time by which a camera stamps its pictures. */
@Component({
  selector: 'app-device-timezone',
  template: `
    <app-modal-frame [heading]="'DAHUA_DEVICE_TIMEZONE_SETTINGS' | tp" [formGroup]="form" [save]="isRead() ? setTimeZone : undefined">
      <app-refresh-button slot="bar" [of]="zone" />
      <ng-container *appLoaded="zone; waits: setting.waits()">
        <ion-select
          formControlName="areaIndex"
          fill="outline"
          labelPlacement="floating"
          [label]="'DAHUA_DEVICE_TIMEZONE' | tp"
          [interfaceOptions]="{ cssClass: 'wide-alert', header: 'DAHUA_DEVICE_TIMEZONE' | tp }"
          [okText]="'OK' | tp"
          [cancelText]="'CANCEL' | tp"
        >
          @for (zone of TIMEZONES; track zone.areaIndex) {
            <ion-select-option [value]="zone.areaIndex"
              ><span>{{ zone.city }}</span></ion-select-option
            >
          }
        </ion-select>
        <ion-card class="settings">
          <ion-item lines="none">
            <ion-toggle formControlName="hasSummerTime">{{ 'DAHUA_DEVICE_DST' | tp }}</ion-toggle>
          </ion-item>
        </ion-card>
        @if (form.value.hasSummerTime) {
          <app-month-day [label]="'DAHUA_DEVICE_DST_START' | tp" [value]="form.controls.start.value" (picked)="pick('start', $event)" />
          <app-month-day [label]="'DAHUA_DEVICE_DST_END' | tp" [value]="form.controls.end.value" (picked)="pick('end', $event)" />
        }
      </ng-container>
    </app-modal-frame>
  `,
  styles: `
    ion-card {
      margin: 0;
    }
    /* Some names take three lines. */
    ion-select::part(text) {
      padding-block: 10px;
      white-space: normal;
    }
  `,
  imports: [
    IonCard,
    IonItem,
    IonSelect,
    IonSelectOption,
    IonToggle,
    LoadedDirective,
    ModalFrameComponent,
    MonthDayComponent,
    ReactiveFormsModule,
    RefreshButtonComponent,
    TranslatePipe,
  ],
})
export class DeviceTimezoneComponent implements OnInit {
  readonly own = ownModal();
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);

  readonly device = input.required<DahuaDevice>();
  protected readonly setting = cameraSetting(this.device);

  protected readonly TIMEZONES = TIMEZONES;
  protected readonly form = new FormGroup({
    areaIndex: new FormControl<number | null>(null),
    hasSummerTime: new FormControl(false, { nonNullable: true }),
    // Texts of month, day and time: a `Date` would move an hour that is skipped when summer time begins.
    start: new FormControl(START, { nonNullable: true }),
    end: new FormControl(END, { nonNullable: true }),
  });

  protected readonly zone = this.setting.read(async (sdk, deviceId) => {
    const config = await sdk.timeZoneQueryByDay(deviceId);
    this.setting.log('DAHUA_DEVICE_GET_TIMEZONE', { config });
    const { areaIndex, timeZone, beginSunTime, endSunTime } = config;
    const isGiven = [areaIndex, timeZone].every(value => String(value ?? '').trim());
    const zone = isGiven && TIMEZONES.find(zone => zone.areaIndex === Number(areaIndex) && zone.timeZone === Number(timeZone));
    this.form.reset({
      areaIndex: zone ? zone.areaIndex : null,
      ...(beginSunTime && endSunTime && { hasSummerTime: true, start: dayIn(beginSunTime) ?? START, end: dayIn(endSunTime) ?? END }),
    });
    return config;
  });
  protected readonly isRead = () => this.zone.state().status === 'ready';

  ngOnInit(): void {
    void this.zone.run();
  }

  protected pick(end: 'start' | 'end', day: string): void {
    this.form.controls[end].setValue(day);
    this.form.markAsDirty();
  }

  protected readonly setTimeZone = async (): Promise<void> => {
    const typed = this.form.getRawValue();
    const { areaIndex, hasSummerTime, start, end } = typed;
    const zone = TIMEZONES.find(zone => zone.areaIndex === areaIndex);
    if (!zone) {
      const header = this.tp.transform('DAHUA_DEVICE_TIMEZONE');
      await this.logger.presentConfirmALert(header, this.tp.transform('FIELD_REQUIRED'), true);
      return;
    }
    const [from, to] = hasSummerTime ? [start, end] : [null, null];
    const wanted = [zone.areaIndex, zone.timeZone, from ?? '', to ?? ''];
    await this.setting.change(
      (sdk, deviceId) => sdk.timeZoneConfigByDay(deviceId, zone.areaIndex, zone.timeZone, from, to),
      async (sdk, deviceId) => {
        const { areaIndex, timeZone, beginSunTime, endSunTime } = await sdk.timeZoneQueryByDay(deviceId);
        return isSame([Number(areaIndex), Number(timeZone), beginSunTime ?? '', endSunTime ?? ''], wanted);
      },
    );
    this.setting.log('DAHUA_DEVICE_SET_TIMEZONE', { deviceTimeZone: zone, deviceDST: hasSummerTime });
    if (isSame(this.form.getRawValue(), typed)) this.form.markAsPristine(); // people may have changed it while the camera took its time
    this.setting.saved();
  };
}
