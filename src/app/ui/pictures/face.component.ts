import { Component, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** Somebody's picture before their name in a row. A mark at its corner comes inside. */
@Component({
  selector: 'app-face',
  template: `
    @if (address() && address() !== missing()) {
      <img [src]="address()" alt="" decoding="async" (error)="missing.set(address())" />
    } @else {
      <ion-icon name="person" />
    }
    <ng-content />
  `,
  host: { class: 'row-icon', 'aria-hidden': 'true' },
  imports: [IonIcon],
})
export class FaceComponent {
  readonly address = input<string | null>();
  protected readonly missing = signal<string | null | undefined>(undefined);
}
