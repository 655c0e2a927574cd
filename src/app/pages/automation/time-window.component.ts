import { Component, computed, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { DaysComponent } from '#ui/fields/days.component';
import { TimeButtonComponent } from '#ui/fields/time-button.component';
import { timeWindow, type RuleDraft } from './draft.ts';
import type { Place } from './home-elements.ts';
import { atHome, isElsewhere, shifted } from './home-time.ts';
import { WEEK } from './rule-text.ts';

/** Between which times, and on which days, a rule may run. */
@Component({
  selector: 'app-time-window',
  template: `
    @let its = window();
    <div class="times">
      <app-time-button [label]="'FROM' | tp" [value]="start()" [latest]="latest()" (picked)="dateSelected(start, $event)" />
      <span aria-hidden="true">-</span>
      <app-time-button [label]="'TO' | tp" [value]="end()" [earliest]="earliest()" (picked)="dateSelected(end, $event)" />
    </div>
    @if (its) {
      @if (isElsewhere()) {
        <p>
          {{ 'HOME_TIME' | tp }}: <b>{{ its.start }} - {{ its.end }}</b> ({{ place().timezone }})
        </p>
      }
      @if (!its.isInOrder) {
        <p class="note is-warning">
          <ion-icon name="alert-circle" aria-hidden="true" /><span>{{ 'WINDOW_OVER_MIDNIGHT' | tp }}</span>
        </p>
      }
      <app-days [label]="'REPEAT' | tp" [days]="WEEK" [(chosen)]="days" />
    }
  `,
  styles: `
    .times {
      display: grid;
      grid-template-columns: 1fr auto 1fr;
      align-items: center;
      gap: 8px;
    }
  `,
  imports: [DaysComponent, IonIcon, TimeButtonComponent, TranslatePipe],
})
export class TimeWindowComponent {
  readonly place = input.required<Place>();

  // By the phone's clock.
  protected readonly start = signal('');
  protected readonly end = signal('');
  protected readonly WEEK = WEEK;
  /** At home, where it may be another day than on the phone. */
  protected readonly days = signal<readonly number[]>([]);
  protected readonly isElsewhere = computed(() => isElsewhere(this.place().timezone));
  // In another time zone all times are allowed: a window over midnight on the phone's clock may be none at home.
  protected readonly latest = computed(() => (this.isElsewhere() ? '23:59' : this.end() ? shifted(this.end(), -1) : '23:58'));
  protected readonly earliest = computed(() => (this.isElsewhere() ? '00:00' : this.start() ? shifted(this.start(), 1) : '00:01'));

  /** By the home's clock. */
  protected readonly window = computed(() => {
    if (!this.start() || !this.end()) return undefined;
    const [start, end] = [this.start(), this.end()].map(time => atHome(time, this.place().timezone).clock) as [string, string];
    return { start, end, isInOrder: start < end };
  });

  /** Missing until both times are in order and a day is chosen. */
  readonly answer = computed<RuleDraft | undefined>(() => {
    const [window, days] = [this.window(), this.days()];
    return window?.isInOrder && days.length ? { condition: timeWindow(window.start, window.end, days, this.place().timezone) } : undefined;
  });

  protected dateSelected(which: typeof this.start, time: string): void {
    which.set(time);
    const { day } = atHome(time, this.place().timezone);
    this.days.update(days => (days.includes(day) ? days : [...days, day]));
  }
}
