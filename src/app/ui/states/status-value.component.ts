import { Component, input } from '@angular/core';
import type { Status } from './status-row.ts';

/** The value of a status row. */
@Component({
  selector: 'app-status-value',
  template: `
    @if (status().bars; as bars) {
      <span role="img" [attr.aria-label]="status().text">
        @for (bar of [1, 2, 3]; track bar) {
          <i [class.full]="bar <= bars"></i>
        }
      </span>
    } @else {
      {{ status().text }}
    }
  `,
  styles: `
    span {
      display: inline-flex;
      align-items: end;
      gap: 3px;
      height: 20px;
    }
    i {
      width: 6px;
      height: 20px;
      border-radius: 2px;
      background: currentColor;
      color: var(--ion-color-secondary);
    }
    i:not(.full) {
      opacity: 0.25;
    }
    i:first-child {
      height: 8px;
    }
    i:nth-child(2) {
      height: 14px;
    }
  `,
})
export class StatusValueComponent {
  readonly status = input.required<Status>();
}
