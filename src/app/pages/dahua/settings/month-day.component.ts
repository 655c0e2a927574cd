import { Component, input } from '@angular/core';
import type { FormControl } from '@angular/forms';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '#core/translate.pipe';

const two = (number: number) => String(number).padStart(2, '0');

/** A day that comes each year, in a text like "03-28 02:00:00". The time after it stays as it is. */
@Component({
  selector: 'app-month-day',
  template: `
    <div role="group" [attr.aria-label]="label()">
      <ion-select
        class="month"
        fill="outline"
        labelPlacement="floating"
        interface="action-sheet"
        [label]="label()"
        [cancelText]="'CANCEL' | tp"
        [value]="control().value.slice(0, 2)"
        (ionChange)="set($event.detail.value + control().value.slice(2))"
      >
        @for (month of months; track month.value) {
          <ion-select-option [value]="month.value">{{ month.text }}</ion-select-option>
        }
      </ion-select>
      <ion-select
        fill="outline"
        labelPlacement="floating"
        interface="action-sheet"
        [attr.aria-label]="label()"
        [cancelText]="'CANCEL' | tp"
        [value]="control().value.slice(3, 5)"
        (ionChange)="set(control().value.slice(0, 3) + $event.detail.value + control().value.slice(5))"
      >
        @for (day of days; track day) {
          <ion-select-option [value]="day">{{ +day }}</ion-select-option>
        }
      </ion-select>
    </div>
  `,
  styles: `
    div {
      display: grid;
      grid-template-columns: 2fr 1fr;
      gap: 8px;
    }
  `,
  imports: [IonSelect, IonSelectOption, TranslatePipe],
})
export class MonthDayComponent {
  readonly label = input.required<string>();
  readonly control = input.required<FormControl<string>>();

  protected readonly months = Array.from({ length: 12 }, (_, month) => ({
    value: two(month + 1),
    text: new Date(Date.UTC(2000, month)).toLocaleDateString(document.documentElement.lang || 'en', { month: 'long', timeZone: 'UTC' }),
  }));
  protected readonly days = Array.from({ length: 31 }, (_, day) => two(day + 1));

  protected set(text: string): void {
    const last = new Date(Date.UTC(2000, Number(text.slice(0, 2)), 0)).getUTCDate();
    const day = Math.min(last, Number(text.slice(3, 5)));
    this.control().setValue(text.slice(0, 3) + two(day) + text.slice(5));
    this.control().markAsDirty();
  }
}
