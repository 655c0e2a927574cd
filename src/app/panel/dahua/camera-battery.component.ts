import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { number } from '#core/records/list-of';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { PowerInfo } from './camera-records.ts';

/** One power source of a camera. */
export interface DahuaBatteryEntry {
  percent: number | undefined;
  /** "batteryAdapter": it is charging. */
  type: string;
}

/** Empty when the camera tells nothing of its power. */
export const batteriesOf = ({ electricitys }: PowerInfo): DahuaBatteryEntry[] =>
  electricitys.map(({ alkElec, litElec, electric, type }) => {
    const levels = [alkElec, litElec, electric].map(level => number.parse(level));
    return { percent: levels.find(Boolean) ?? levels.find(level => level === 0), type };
  });

export function batteryLook({ percent, type }: DahuaBatteryEntry) {
  if (type === 'batteryAdapter') return { icon: 'battery-charging', color: 'success' } as const;
  // It may be nearly empty: so it must not look full.
  if (percent === undefined) return { icon: 'battery-dead-outline', color: 'medium' } as const;
  if (percent >= 0 && percent <= 20) return { icon: 'battery-dead', color: 'danger' } as const;
  if (percent > 20 && percent <= 70) return { icon: 'battery-half', color: 'warning' } as const;
  return { icon: 'battery-full', color: 'success' } as const;
}

/** How full a camera's battery is. */
@Component({
  selector: 'app-camera-battery',
  template: `<ion-icon role="img" [name]="look().icon" [color]="isPlain() ? undefined : look().color" [attr.aria-label]="label()" />`,
  styles: `
    :host {
      display: flex;
      font-size: 24px;
    }
    :host([slot='end']) {
      margin-inline-start: 8px;
    }
  `,
  imports: [IonIcon],
})
export class CameraBatteryComponent {
  private readonly tp = inject(TranslatePipe);
  readonly entry = input.required<DahuaBatteryEntry>();
  /** Without a colour of its own, for photos: they are dark in both themes. */
  readonly isPlain = input(false, { transform: booleanAttribute });
  protected readonly look = computed(() => batteryLook(this.entry()));
  protected readonly label = computed(() => {
    const { percent, type } = this.entry();
    return `${this.tp.transform(type === 'batteryAdapter' ? 'BATTERYADAPTER' : 'BATTERY')}: ${percent ?? '?'} %`;
  });
}
