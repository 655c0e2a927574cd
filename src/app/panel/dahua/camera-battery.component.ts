import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/translate.pipe';
import type { PowerInfo } from './camera-records.ts';

/** One power source of a camera. */
export interface DahuaBatteryEntry {
  /** A number, or a text that holds one. */
  percent: unknown;
  /** "batteryAdapter": it is charging. */
  type: unknown;
}

/** Undefined when the camera tells nothing of its power. */
export const batteriesOf = ({ electricitys }: PowerInfo): DahuaBatteryEntry[] | undefined =>
  electricitys?.map(({ alkElec, litElec, electric, type }) => ({
    percent: alkElec || litElec || electric || (isEmpty(alkElec, litElec, electric) ? 0 : undefined),
    type,
  }));

const isEmpty = (...levels: unknown[]) => levels.some(level => level === 0);

export function batteryLook({ percent, type }: DahuaBatteryEntry) {
  const level = Number(percent);
  if (type === 'batteryAdapter') return { icon: 'battery-charging', color: 'success' } as const;
  // Nobody knows whether it will last the night.
  if (!String(percent ?? '').trim() || Number.isNaN(level)) return { icon: 'battery-dead-outline', color: 'medium' } as const;
  if (level >= 0 && level <= 20) return { icon: 'battery-dead', color: 'danger' } as const;
  if (level > 20 && level <= 70) return { icon: 'battery-half', color: 'warning' } as const;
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
  /** On a photo, whose ground is dark in both themes. */
  readonly isPlain = input(false, { transform: booleanAttribute });
  protected readonly look = computed(() => batteryLook(this.entry()));
  protected readonly label = computed(() => {
    const { percent, type } = this.entry();
    return `${this.tp.transform(type === 'batteryAdapter' ? 'BATTERYADAPTER' : 'BATTERY')}: ${String(percent ?? '?')} %`;
  });
}
