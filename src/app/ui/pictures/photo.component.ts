import { Component, computed, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { NO_IMAGE } from './device-pictures.ts';
import type { IconName } from './icons.ts';

/** What a place looks like, or a sign where nobody has given it a picture. What stands on the photo comes inside. */
@Component({
  selector: 'app-photo',
  template: `
    @if (shown(); as address) {
      <img [src]="address" alt="" decoding="async" (error)="missing.set(address)" />
    } @else {
      <ion-icon [name]="icon()" aria-hidden="true" />
    }
    <ng-content />
  `,
  host: { class: 'photo' },
  imports: [IonIcon],
})
export class PhotoComponent {
  readonly address = input<string | null>();
  readonly icon = input<IconName>('image-outline');
  protected readonly missing = signal('');
  protected readonly shown = computed(() => (this.address() === this.missing() ? NO_IMAGE : this.address()));
}
