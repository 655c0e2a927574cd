import { Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { CameraWifi } from '#panel/dahua/camera-records';

const BARS = [1, 2, 3];

/** How well a camera hears a wireless network, and whether that asks for a password. */
@Component({
  selector: 'app-wifi-signal',
  template: `
    @if (isLocked()) {
      <ion-icon name="lock-closed" aria-hidden="true" />
    }
    @for (bar of BARS; track bar) {
      <i [class.on]="bar <= (strength() ?? 0)" [style.height.px]="bar * 6"></i>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: end;
      gap: 3px;
      height: 20px;
    }
    ion-icon {
      margin-inline-end: 5px;
      font-size: 18px;
      color: var(--ion-color-medium);
    }
    i {
      width: 5px;
      border-radius: 1px;
      background: var(--app-line);
    }
    .on {
      background: var(--ion-color-secondary);
    }
  `,
  host: { role: 'img', '[attr.aria-label]': 'label()' },
  imports: [IonIcon],
})
export class WifiSignalComponent {
  private readonly tp = inject(TranslatePipe);

  readonly network = input.required<Pick<CameraWifi, 'intensity' | 'auth'>>();
  protected readonly BARS = BARS;
  /** Bars, of three. The platform's `intensity` is 2 for the first. */
  protected readonly strength = computed(() => {
    const { intensity } = this.network();
    return intensity === undefined ? undefined : Math.min(3, Math.max(0, Math.floor(intensity) - 1));
  });
  protected readonly isLocked = computed(() => String(this.network().auth).toLowerCase() !== 'open');
  protected readonly label = computed(() => {
    const lock = this.isLocked() ? `, ${this.tp.transform('PASSWORD')}` : '';
    return `${this.tp.transform('SIGNAL_STRENGTH')}: ${this.strength() ?? '?'}/3${lock}`;
  });
}
