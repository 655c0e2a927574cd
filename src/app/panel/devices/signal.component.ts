import { Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { IconName } from '#ui/pictures/icons';

const STRONG = { icon: 'cellular', color: 'secondary' } as const;
const LOOKS: Partial<Record<string, { icon: IconName; color: string }>> = {
  STRONG,
  NORMAL: STRONG,
  WEAK: { icon: 'cellular-outline', color: 'warning' },
  NO_SIGNAL: { icon: 'cellular-outline', color: 'danger' },
};

/** How well a hub hears a device. */
@Component({
  selector: 'app-signal',
  template: `
    @if (look(); as look) {
      <ion-icon [name]="look.icon" [color]="look.color" [attr.aria-label]="label()" />
    }
  `,
  imports: [IonIcon],
})
export class SignalComponent {
  private readonly tp = inject(TranslatePipe);

  /** As the hub tells it, like "WEAK". */
  readonly level = input<string | null>();
  protected readonly look = computed(() => LOOKS[this.level() ?? '']);
  protected readonly label = computed(() => `${this.tp.transform('SIGNAL_STRENGTH')}: ${this.tp.word(this.level())}`);
}
