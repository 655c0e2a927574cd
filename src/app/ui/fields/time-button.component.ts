import { Component, booleanAttribute, inject, input, output } from '@angular/core';
import { Modals } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';

/** A time of day that people set. Times are texts like "07:30", by whatever clock the page says. */
@Component({
  selector: 'app-time-button',
  template: `
    <button type="button" class="time-button" [disabled]="disabled()" (click)="choose()">
      <small>{{ label() }}</small><b>{{ value() || placeholder() }}</b>
    </button>
  `,
  styles: `
    :host,
    button {
      display: block;
      width: 100%;
    }
    button:disabled {
      opacity: 0.4;
    }
  `,
})
export class TimeButtonComponent {
  private readonly modals = inject(Modals);

  readonly label = input.required<string>();
  /** Empty: none yet. */
  readonly value = input.required<string>();
  readonly placeholder = input('–');
  readonly earliest = input('00:00');
  readonly latest = input('23:59');
  /** People set the seconds, too: then times are texts like "07:30:00". */
  readonly withSeconds = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly picked = output<string>();

  protected async choose(): Promise<void> {
    const [earliest, latest] = [this.earliest(), this.latest()];
    const now = shownTime(new Date(), 'HH:mm');
    const value = this.value() || (now < earliest ? earliest : now > latest ? latest : now) + (this.withSeconds() ? ':00' : '');
    const { TimePickerPage } = await import('./time-picker.page.ts');
    const time = await this.modals.open(TimePickerPage, { heading: this.label().replace(/:$/, ''), value, earliest, latest }, { cssClass: 'modal-50' });
    if (time) this.picked.emit(time);
  }
}
