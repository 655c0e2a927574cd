import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';

/** Days of the week, side by side. */
@Component({
  selector: 'app-days',
  template: `
    <div class="days" role="group" [attr.aria-label]="label()">
      @for (day of days(); track day.value) {
        <button type="button" [attr.aria-pressed]="chosen().includes(day.value)" (click)="toggle(day.value)">
          <span>{{ day.text | tp }}</span>
        </button>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
  `,
  imports: [TranslatePipe],
})
export class DaysComponent<T> {
  readonly label = input.required<string>();
  readonly days = input.required<readonly { value: T; text: TextKey }[]>();
  /** In the order in which they were chosen. */
  readonly chosen = model.required<readonly T[]>();

  protected toggle(day: T): void {
    this.chosen.update(chosen => (chosen.includes(day) ? chosen.filter(other => other !== day) : [...chosen, day]));
  }
}
