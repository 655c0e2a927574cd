import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';

const LOOKS = [
  { from: 75, icon: 'battery-full-outline', color: 'secondary' },
  { from: 25, icon: 'battery-half-outline', color: 'warning' },
  { from: 0, icon: 'battery-dead-outline', color: 'danger' },
] as const;

/** How full a device's battery is. */
@Component({
  selector: 'app-battery',
  template: `<ion-icon [name]="look().icon" [color]="look().color" [attr.aria-label]="('BATTERY' | tp) + ': ' + level() + ' %'" />`,
  imports: [IonIcon, TranslatePipe],
})
export class BatteryComponent {
  /** Per cent. */
  readonly level = input.required<number>();
  protected readonly look = computed(() => LOOKS.find(({ from }) => this.level() >= from) ?? LOOKS[2]);
}
