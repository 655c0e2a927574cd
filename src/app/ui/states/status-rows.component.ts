import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { StatusLine } from './status-row.ts';
import { StatusValueComponent } from './status-value.component.ts';

/** How a device or a hub is, line by line, in a card. The lines come from a table: see `linesOf`. */
@Component({
  selector: 'app-status-rows',
  template: `
    <dl class="facts">
      @for (line of lines(); track line.label) {
        <div [class.is-armed]="line.isWrong">
          <ion-icon [name]="line.icon" aria-hidden="true" />
          <dt>{{ line.label }}</dt>
          <dd><app-status-value [status]="line" /></dd>
        </div>
      }
    </dl>
  `,
  imports: [IonIcon, StatusValueComponent],
})
export class StatusRowsComponent {
  readonly lines = input.required<readonly StatusLine[]>();
}
