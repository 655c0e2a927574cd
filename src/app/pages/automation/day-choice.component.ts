import { Component, ElementRef, afterNextRender, inject, model } from '@angular/core';
import { TranslatePipe } from '#core/translate.pipe';
import { DAYS } from './rule-text.ts';

/** Days of the week, from Sunday on. */
@Component({
  selector: 'app-day-choice',
  template: `
    <div class="days" role="group" [attr.aria-label]="'REPEAT' | tp">
      @for (day of names; track day) {
        <button type="button" [attr.aria-pressed]="days().includes($index)" (click)="dateCheckboxChange($index)">
          <span>{{ day | tp }}</span>
        </button>
      }
    </div>
  `,
  imports: [TranslatePipe],
})
export class DayChoiceComponent {
  /** Numbers, in the order in which they were chosen. */
  readonly days = model.required<readonly number[]>();

  protected readonly names = DAYS;

  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    afterNextRender({ write: () => nativeElement.scrollIntoView?.({ block: 'nearest', behavior: 'smooth' }) });
  }

  protected dateCheckboxChange(day: number): void {
    this.days.update(days => (days.includes(day) ? days.filter(other => other !== day) : [...days, day]));
  }
}
