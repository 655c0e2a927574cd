import { Component, computed, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { DashboardCardComponent } from './dashboard-card.component.ts';
import { PanelZones, type Zone } from './panel-zones.ts';

/** By the types of their zones, the most usual first. */
const ALERTS: readonly (readonly [types: readonly number[], text: TextKey])[] = [
  [[57, 50], 'IS_OPEN'],
  [[56], 'DETECT_WATER'],
  [[68], 'DETECT_SMOKE'],
];

/** Doors and windows that stand open, water and smoke, and those of which nobody knows. There is no card when all is closed and dry. */
@Component({
  selector: 'app-zone-alerts-card',
  template: `
    <app-dashboard-card heading="ZONE_ALERTS" icon="information-circle" isFixed [loads]="[zones]" [isEmpty]="!alerts()?.length" (retry)="zones.run()">
      @for (alert of alerts(); track alert.id) {
        <ion-item lines="none">
          <span class="row-icon" [class]="alert.isUnknown ? 'is-warning' : 'is-armed'"
            ><ion-icon [name]="alert.isUnknown ? 'help' : 'alert'" aria-hidden="true"
          /></span>
          <h3>
            {{ alert.name }}&nbsp;· <span class="capitals">{{ alert.text | tp }}</span>
          </h3>
        </ion-item>
      }
    </app-dashboard-card>
  `,
  styles: `
    .capitals {
      text-transform: uppercase;
    }
  `,
  imports: [DashboardCardComponent, IonIcon, IonItem, TranslatePipe],
})
export class ZoneAlertsCardComponent {
  protected readonly zones = inject(PanelZones).reading;
  protected readonly alerts = computed(() => {
    const state = this.zones.state();
    if (state.status !== 'ready') return undefined;
    const alerts = (text: TextKey, types: readonly number[], wanted: Zone['state']) =>
      state.value
        .filter(zone => zone.state === wanted && types.includes(zone.type ?? 0))
        .map(({ id, name }) => ({ id, name, text, isUnknown: wanted === undefined }));
    const all = ALERTS.flatMap(([types]) => types);
    return [...ALERTS.flatMap(([types, text]) => alerts(text, types, true)), ...alerts('UNKNOWN', all, undefined)];
  });
}
