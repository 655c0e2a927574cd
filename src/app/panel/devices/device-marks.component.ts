import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BatteryComponent } from '#ui/states/battery.component';
import type { AjaxDevice } from '#panel/hub/hub-records';
import { SignalComponent } from './signal.component.ts';

/** The state of a hub's device, as small signs below its name. */
@Component({
  selector: 'app-device-marks',
  template: `
    @let its = device();
    @if (its.isUnread) {
      <small>{{ 'STATE_NOT_KNOWN_YET' | tp }}</small>
    } @else if (its.online === false) {
      <small>{{ 'OFFLINE' | tp }}</small>
    } @else {
      <app-signal [level]="its.signalLevel" />
      @if (its.batteryChargeLevelPercentage; as level) {
        <app-battery [level]="level" />
      }
      @if (its.armDelaySeconds) {
        <ion-icon name="exit-outline" color="secondary" [attr.aria-label]="'DELAY_LEAVING' | tp" />
      }
      @if (its.alarmDelaySeconds) {
        <ion-icon name="enter-outline" color="secondary" [attr.aria-label]="'DELAY_ENTERING' | tp" />
      }
      @if (isAlwaysActive()) {
        <span class="always" role="img" [attr.aria-label]="'ALWAYS_ACTIVE' | tp">24</span>
      }
      @if (its.reedClosed === false) {
        <small><ion-icon name="book-outline" color="secondary" aria-hidden="true" />{{ 'OPEN' | tp }}</small>
      }
      @if (its.tampered || its.bypassState?.length) {
        <small><ion-icon name="alert-circle-outline" color="warning" aria-hidden="true" />{{ (its.tampered ? 'TAMPER_ALARM' : 'BYPASS') | tp }}</small>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 4px 10px;
      min-height: 1lh; /* as high with a text alone as with signs */
      font-size: 20px;
    }
    small {
      font-size: var(--app-text-small);
      color: var(--ion-color-medium);
    }
    small ion-icon {
      margin-inline-end: 4px;
      vertical-align: -2px;
      font-size: 16px;
    }
  `,
  imports: [BatteryComponent, IonIcon, SignalComponent, TranslatePipe],
})
export class DeviceMarksComponent {
  readonly device = input.required<AjaxDevice>();
  protected readonly isAlwaysActive = computed(() => {
    const { alwaysActive, leftSensorDetails, rightSensorDetails } = this.device();
    return [alwaysActive, leftSensorDetails?.alwaysActive, rightSensorDetails?.alwaysActive].includes(true);
  });
}
