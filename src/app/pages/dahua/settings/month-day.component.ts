import { Component, computed, input, output } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '#core/texts/translate.pipe';

const two = (number: number) => String(number).padStart(2, '0');
/** The last day of the month in a leap year, because the date counts for all years. */
const lastDayOf = (month: string): number => new Date(Date.UTC(2000, Number(month), 0)).getUTCDate();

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
        [value]="value().slice(0, 2)"
        (ionChange)="pickMonth($event.detail.value)"
      >
        @for (month of months; track month.value) {
          <ion-select-option [value]="month.value"
            ><span>{{ month.text }}</span></ion-select-option
          >
        }
      </ion-select>
      <ion-select
        fill="outline"
        labelPlacement="floating"
        interface="action-sheet"
        [attr.aria-label]="label()"
        [cancelText]="'CANCEL' | tp"
        [value]="value().slice(3, 5)"
        (ionChange)="pick(value().slice(0, 2), $event.detail.value)"
      >
        @for (day of days(); track day) {
          <ion-select-option [value]="day"
            ><span>{{ +day }}</span></ion-select-option
          >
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
  readonly value = input.required<string>();
  readonly picked = output<string>();

  protected readonly months = Array.from({ length: 12 }, (_, month) => ({
    value: two(month + 1),
    text: new Date(Date.UTC(2000, month)).toLocaleDateString(document.documentElement.lang || 'en', { month: 'long', timeZone: 'UTC' }),
  }));
  protected readonly days = computed(() => Array.from({ length: lastDayOf(this.value().slice(0, 2)) }, (_, day) => two(day + 1)));

  protected pickMonth(month: string): void {
    this.pick(month, two(Math.min(lastDayOf(month), Number(this.value().slice(3, 5)))));
  }

  protected pick(month: string, day: string): void {
    this.picked.emit(`${month}-${day}${this.value().slice(5)}`);
  }
}
