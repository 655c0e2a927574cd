import { Component, computed, inject, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { MapComponent, type MapMarker } from '#ui/map/map.component';
import { bridgeNameOf, type NexaBridge } from './nexa-records.ts';

/** What the cloud tells of a bridge, and where it stands. */
@Component({
  selector: 'app-bridge-info',
  template: `
    <app-modal-frame [heading]="nameOf(bridge())">
      @if (marker(); as marker) {
        <div class="photo"><app-map [center]="marker" [zoom]="13" [markers]="[marker]" /></div>
      }
      <ion-card>
        <h2 class="card-title"><ion-icon name="information-circle" aria-hidden="true" />{{ 'SYS_INFOS' | tp }}</h2>
        <dl class="facts">
          @for (fact of facts(); track fact.label) {
            <div>
              <dt>{{ fact.label }}</dt>
              <dd>{{ fact.text || ('UNKNOWN' | tp) }}</dd>
            </div>
          }
          @for (status of statuses(); track status.label) {
            <div [class]="status.isGood ? 'is-disarmed' : 'is-armed'">
              <dt>{{ status.label | tp }}</dt>
              <dd>
                <ion-icon [name]="status.isGood ? 'checkmark-circle' : 'close-circle'" [attr.aria-label]="(status.isGood ? 'OK' : 'SOMETHING_WRONG') | tp" />
              </dd>
            </div>
          }
        </dl>
      </ion-card>
    </app-modal-frame>
  `,
  styles: `
    app-map {
      position: absolute;
      inset: 0;
    }
  `,
  imports: [IonCard, IonIcon, MapComponent, ModalFrameComponent, TranslatePipe],
})
export class BridgeInfoPage {
  readonly own = ownModal();
  private readonly tp = inject(TranslatePipe);

  readonly bridge = input.required<NexaBridge>();
  protected readonly nameOf = bridgeNameOf;

  protected readonly marker = computed<MapMarker | undefined>(() => {
    const { name, info } = this.bridge();
    const { lat, lon } = info?.location ?? {};
    return lat && typeof lon === 'number' ? { id: 'bridge', lat, lng: lon, icon: 'pin', color: 'danger', text: name } : undefined;
  });
  protected readonly facts = computed(() => {
    const { id, name, version, internalIp, externalIp, info } = this.bridge();
    const text = (key: TextKey) => this.tp.transform(key);
    return [
      { label: 'ID', text: id },
      { label: text('NAME'), text: name },
      { label: text('VERSION'), text: version },
      ...(internalIp ? [{ label: `${text('INTERNAL')} IP`, text: internalIp }] : []),
      ...(externalIp ? [{ label: `${text('EXTERNAL')} IP`, text: externalIp }] : []),
      { label: text('SUNRISE'), text: info?.sunrise },
      { label: text('SUNSET'), text: info?.sunset },
    ];
  });
  protected readonly statuses = computed(() => {
    const { zwaveOK, cloudOK } = this.bridge().info ?? {};
    return [
      { label: 'ZWAVE_STATUS', isGood: zwaveOK === true },
      { label: 'CLOUD_STATUS', isGood: cloudOK === true },
    ] as const;
  });
}
