import { Component, computed, input, signal } from '@angular/core';
import { NO_IMAGE } from './device-pictures.ts';

/** What a device looks like, on white in both themes. Its name stands beside it. */
@Component({
  selector: 'app-device-picture',
  template: `<img [src]="shown()" alt="" decoding="async" (error)="missing.set(address())" />`,
  styles: `
    :host {
      display: block;
      flex: none;
      box-sizing: border-box;
      width: var(--picture-size, 48px);
      height: var(--picture-size, 48px);
      overflow: hidden;
      border-radius: var(--app-radius-small);
      background: #ffffff;
    }
    img {
      display: block;
      width: 100%;
      height: 100%;
      object-fit: contain;
    }
  `,
})
export class DevicePictureComponent {
  /** See device-pictures.ts. */
  readonly address = input.required<string>();
  protected readonly missing = signal('');
  protected readonly shown = computed(() => (this.address() === this.missing() ? NO_IMAGE : this.address()));
}
