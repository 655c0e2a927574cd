import { Component, computed, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { DateTime } from 'luxon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { DaysComponent } from '#ui/fields/days.component';
import { TimeButtonComponent } from '#ui/fields/time-button.component';
import { schedule, type RuleDraft } from './draft.ts';
import type { Place } from './home-elements.ts';
import { atHome, clock, isElsewhere } from './home-time.ts';
import { weekdayOf } from './next-run.ts';
import { WEEK } from './rule-text.ts';
import { sunTime } from './sun.ts';

type Mode = 'time' | 'sunrise' | 'sunset';

/** At which time, or with the sun, and on which days a rule runs. */
@Component({
  selector: 'app-schedule-trigger',
  template: `
    @let chosen = choice();
    <app-time-button
      [label]="('AT' | tp) + ':'"
      [placeholder]="'TAP_TO_SET_TIME' | tp"
      [value]="picked()"
      [disabled]="!!chosen && chosen.mode !== 'time'"
      (picked)="pick($event)"
    />
    @if (chosen?.mode === 'time' && isElsewhere()) {
      <p>
        {{ 'HOME_TIME' | tp }}: <b>{{ clock(chosen!.hours, chosen!.minutes) }}</b> ({{ place().timezone }})
      </p>
    }
    <p>{{ 'OR_RUN_AT' | tp }}:</p>
    <div class="choices">
      @for (option of sun(); track option.mode) {
        <ion-button
          [fill]="chosen?.mode === option.mode ? 'solid' : 'outline'"
          [disabled]="!option.time || (!!chosen && chosen.mode !== option.mode)"
          [attr.aria-pressed]="chosen?.mode === option.mode"
          (click)="follow(option.mode, option.time!)"
          >{{ option.text | tp }}{{ option.time ? ' (' + clock(option.time.hours, option.time.minutes) + ')' : '' }}</ion-button
        >
      }
    </div>
    @if (chosen) {
      <app-days [label]="'REPEAT' | tp" [days]="WEEK" [(chosen)]="days" />
    }
  `,
  imports: [DaysComponent, IonButton, TimeButtonComponent, TranslatePipe],
})
export class ScheduleTriggerComponent {
  readonly place = input.required<Place>();

  /** By the phone's clock. */
  protected readonly picked = signal('');
  /** By the home's clock. */
  protected readonly choice = signal<{ mode: Mode; hours: number; minutes: number } | undefined>(undefined);
  protected readonly WEEK = WEEK;
  protected readonly days = signal<readonly number[]>([]);
  protected readonly isElsewhere = computed(() => isElsewhere(this.place().timezone));
  protected readonly clock = clock;

  protected readonly sun = computed(() => {
    const { latitude, longitude, timezone } = this.place();
    const today = DateTime.now().setZone(timezone);
    return [
      { mode: 'sunrise', text: 'SUNRISE', time: sunTime('sunrise', today, latitude, longitude) },
      { mode: 'sunset', text: 'SUNSET', time: sunTime('sunset', today, latitude, longitude) },
    ] as const;
  });

  /** Missing until a time and a day are chosen. */
  readonly answer = computed<RuleDraft | undefined>(() => {
    const [choice, days] = [this.choice(), this.days()];
    if (!choice || !days.length) return undefined;
    const { mode, hours, minutes } = choice;
    return { trigger: schedule({ hours, minutes, days: [...days], isSunrise: mode === 'sunrise', isSunset: mode === 'sunset', ...this.place() }) };
  });

  protected pick(time: string): void {
    const { hours, minutes, day } = atHome(time, this.place().timezone);
    this.picked.set(time);
    this.choose('time', { hours, minutes }, day);
  }

  protected follow(mode: Mode, time: { hours: number; minutes: number }): void {
    this.choose(mode, time, weekdayOf(DateTime.now().setZone(this.place().timezone)));
  }

  private choose(mode: Mode, time: { hours: number; minutes: number }, day: number): void {
    this.choice.set({ mode, ...time });
    this.days.update(days => (days.includes(day) ? days : [...days, day]));
  }
}
