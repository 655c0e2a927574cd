import { Component, computed, input, model, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonPicker } from '@ionic/angular/ion-picker';
import { IonPickerColumn } from '@ionic/angular/ion-picker-column';
import { IonPickerColumnOption } from '@ionic/angular/ion-picker-column-option';

const twoDigits = (value: number) => String(value).padStart(2, '0');
const upTo = (last: number) => Array.from({ length: last + 1 }, (_, value) => value);

/** Minutes and seconds of a delay. A tap on it opens the wheels that change it, up to 4:59. */
@Component({
  selector: 'app-delay-field',
  template: `
    <button type="button" [attr.aria-expanded]="isOpen()" (click)="isOpen.set(!isOpen())">
      <ion-icon name="notifications-outline" aria-hidden="true" />
      <span>{{ label() }}</span>
      <b>{{ twoDigits(minutes()) }}:{{ twoDigits(rest()) }}</b>
    </button>
    @if (isOpen()) {
      <ion-picker>
        <ion-picker-column aria-label="min" [value]="minutes()" (ionChange)="change(+$event.detail.value!, rest())">
          @for (minute of allMinutes(); track minute) {
            <ion-picker-column-option [value]="minute">{{ twoDigits(minute) }}</ion-picker-column-option>
          }
        </ion-picker-column>
        <ion-picker-column aria-label="s" [value]="rest()" (ionChange)="change(minutes(), +$event.detail.value!)">
          @for (second of allSeconds; track second) {
            <ion-picker-column-option [value]="second">{{ twoDigits(second) }}</ion-picker-column-option>
          }
        </ion-picker-column>
      </ion-picker>
    }
  `,
  styles: `
    :host {
      display: block;
      border: 1px solid var(--app-outline);
      border-radius: var(--app-radius-small);
      overflow: hidden;
    }
    button {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 4px 12px;
      width: 100%;
      min-height: 56px;
      padding: 8px 16px;
      border: 0;
      background: var(--ion-card-background);
      color: inherit;
      font: inherit;
      text-align: start;
    }
    ion-icon {
      flex: none;
      font-size: 20px;
      color: var(--ion-color-medium);
    }
    span {
      flex: 1;
    }
    b {
      margin-inline-start: auto;
      font-variant-numeric: tabular-nums;
    }
  `,
  imports: [IonIcon, IonPicker, IonPickerColumn, IonPickerColumnOption],
})
export class DelayFieldComponent {
  readonly label = input.required<string>();
  readonly seconds = model.required<number>();

  protected readonly isOpen = signal(false);
  protected readonly minutes = computed(() => Math.floor(this.seconds() / 60));
  protected readonly rest = computed(() => this.seconds() % 60);
  protected readonly allSeconds = upTo(59);
  /** A longer delay, set at the panel, stays as it is. */
  protected readonly allMinutes = computed(() => upTo(Math.max(4, this.minutes())));
  protected readonly twoDigits = twoDigits;

  protected change(minutes: number, seconds: number): void {
    this.seconds.set(60 * minutes + seconds);
  }
}
