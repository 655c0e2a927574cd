/*
 * Shows a span of one or more days, with buttons to step through time, and hands the chosen span
 * to the parent. Stepping, returning to today and changing the length all end in select(), which
 * renews the clock, stores the range and emits it, so the bar and the parent stay in step. Whether
 * the span reaches today is derived from the range and a clock signal; it decides both the label
 * and whether the forward button is disabled.
 */
import { Component, DestroyRef, computed, inject, input, output, signal, type OnInit } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { moved, reachesToday, untilToday, type DateRange } from './date-range.ts';

const MINUTE = 60_000;

/** One day, or several together: a step back, a step on, and the way to today. */
@Component({
  selector: 'date-selector',
  template: `
    <button type="button" class="icon-button" [attr.aria-label]="step('-')" (click)="setDate(-days())">
      <ion-icon name="chevron-back" aria-hidden="true" />
    </button>
    <strong aria-live="polite">
      @if (disabledNextButton()) {
        {{ 'TODAY' | tp }}<small>{{ dates() }}</small>
      } @else {
        {{ dates() }}<button type="button" (click)="today()">{{ 'TODAY' | tp }}</button>
      }
    </strong>
    @if (settingsEnabled()) {
      <ion-select
        interface="alert"
        toggleIcon="settings-outline"
        [interfaceOptions]="{ header: 'DAYS' | tp }"
        [okText]="'DONE' | tp"
        [cancelText]="'CANCEL' | tp"
        [attr.aria-label]="'DAYS' | tp"
        [value]="days()"
        (ionChange)="setDays($event.detail.value)"
      >
        @for (count of choices; track count) {
          <ion-select-option [value]="count"
            ><span>{{ count }} {{ 'DAY' | tp }}</span></ion-select-option
          >
        }
      </ion-select>
    }
    <button type="button" class="icon-button" [disabled]="disabledNextButton()" [attr.aria-label]="step('+')" (click)="setDate(days())">
      <ion-icon name="chevron-forward" aria-hidden="true" />
    </button>
  `,
  styles: `
    strong button {
      display: block;
      min-height: 32px;
      margin: -2px auto -8px;
      padding-inline: 16px;
      border: 0;
      background: none;
      color: var(--ion-color-secondary);
      font: inherit;
      font-size: var(--app-text-small);
    }
    ion-select {
      width: auto;
    }
  `,
  host: { class: 'day-bar' },
  imports: [IonIcon, IonSelect, IonSelectOption, TranslatePipe],
})
export class DateSelectorComponent implements OnInit {
  private readonly tp = inject(TranslatePipe);

  /** People may also look at several days together. */
  readonly settingsEnabled = input(true);
  /** Emits at the start, too, with today. */
  readonly dateSelect = output<DateRange>();

  protected readonly choices = [1, 2, 7, 14, 28];
  /**
   * Both the length of the span and the size of a step.
   */
  protected readonly days = signal(1);
  private readonly range = signal(untilToday(1));
  /**
   * A signal and not a plain Date.now() in the computed below: a computed runs again just when a
   * signal it has read changes.
   */
  private readonly now = signal(Date.now());
  protected readonly disabledNextButton = computed(() => reachesToday(this.range(), this.now()));
  protected readonly dates = computed(() => {
    const { startDate, endDate } = this.range();
    // The Set merges equal texts: one day gives "29.03.2026", seven give "23.03.2026 –
    // 29.03.2026".
    return [...new Set([startDate, endDate].map(date => shownTime(date, 'dd.MM.yyyy')))].join(' – ');
  });

  constructor() {
    // At midnight what is shown stops being today.
    const timer = setInterval(() => this.now.set(Date.now()), MINUTE);
    inject(DestroyRef).onDestroy(() => clearInterval(timer));
  }

  ngOnInit(): void {
    // Not in the constructor: the parent listens to outputs only once the component has been
    // created.
    this.today();
  }

  protected step(sign: '-' | '+'): string {
    return `${sign}${this.days()} ${this.tp.transform('DAY')}`;
  }

  protected today(): void {
    this.select(untilToday(this.days()));
  }

  protected setDate(days: number): void {
    // The number is signed. From 23–29 March, -7 leads to 16–22 March, so neighbouring spans
    // neither overlap nor leave a gap.
    this.select(moved(this.range(), days));
  }

  protected setDays(days: number): void {
    // The length has to be set first, since today() reads it. A span further back is given up for
    // one that ends today.
    this.days.set(days);
    this.today();
  }

  private select(range: DateRange): void {
    // The timer may be up to a minute behind, so the new range is judged by the present time.
    this.now.set(Date.now());
    this.range.set(range);
    this.dateSelect.emit(range);
  }
}
