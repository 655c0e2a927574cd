import { Component, computed, input, signal } from '@angular/core';
import { NO_IMAGE } from './device-pictures.ts';

/** What a device looks like, on white in both themes. Its name stands beside it. */
@Component({
  selector: 'app-device-picture',
  template: `
    <img [src]="shown()" alt="" decoding="async" (error)="missing.set(address())" />
    @if (issues(); as count) {
      <span>{{ count }}</span>
    }
  `,
  styles: `
    :host {
      display: block;
      position: relative;
      flex: none;
      width: var(--picture-size, 48px);
      height: var(--picture-size, 48px);
    }
    img {
      display: block;
      width: 100%;
      height: 100%;
      border-radius: var(--app-radius-small);
      background: #ffffff;
      object-fit: contain;
      opacity: var(--picture-opacity, 1);
    }
    span {
      position: absolute;
      inset: -4px auto auto -4px;
      display: grid;
      place-items: center;
      min-width: 24px;
      height: 24px;
      border-radius: 12px;
      background: var(--app-fill-alert);
      color: #ffffff;
      font-size: var(--app-text-small);
      font-weight: 600;
    }
  `,
})
export class DevicePictureComponent {
  /** See device-pictures.ts. */
  readonly address = input.required<string>();
  /** How much is wrong with it. */
  readonly issues = input<number | null>();
  protected readonly missing = signal('');
  protected readonly shown = computed(() => (this.address() === this.missing() ? NO_IMAGE : this.address()));
}
