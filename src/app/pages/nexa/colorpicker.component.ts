import { Component, input, output } from '@angular/core';

/** Colours that are a tap away. */
@Component({
  selector: 'colorpicker',
  template: `
    @for (preset of colors(); track preset) {
      <button
        type="button"
        [style.--light]="preset"
        [attr.aria-label]="preset"
        [attr.aria-pressed]="preset === color()"
        (click)="colorChange.emit(preset)"
      ></button>
    }
  `,
  styles: `
    :host {
      grid-auto-columns: minmax(0, var(--app-touch));
    }
    button {
      width: 100%;
    }
  `,
  host: { class: 'swatches' },
})
export class ColorpickerComponent {
  /** Marked among `colors` only when it is written exactly like one of them. */
  readonly color = input('');
  readonly colors = input<readonly string[]>([]);
  readonly colorChange = output<string>();
}
