import { Component, inject, input, signal, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { Gathered } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import { cameraSetting } from './camera-setting.ts';
import { RefreshButtonComponent } from './refresh-button.component.ts';

/** What the platform sells, in its own words. */
const STRATEGIES = [
  {
    id: 3,
    name: '3 days a month event cloud storage',
    description: 'Save the alarm cloud video of the current day and the previous 2 days for a period of 31 days',
  },
  {
    id: 114,
    name: '7 days a month event cloud storage',
    description: 'Save the alarm cloud video of the current day and 6 days before, for a period of 31 days',
  },
  {
    id: 115,
    name: '30 days a year event cloud storage',
    description: 'Save the alarm cloud video of the current day and the previous 29 days for a period of 365 days',
  },
] as const;
type StrategyId = (typeof STRATEGIES)[number]['id'];

const NONE = -1;
const STATES: Partial<Record<number, TextKey>> = {
  0: 'DAHUA_CLOUD_STRATEGY_EXPIRED',
  1: 'DAHUA_CLOUD_STRATEGY_USE',
  2: 'DAHUA_CLOUD_STRATEGY_SUSPENDED',
};

/** Where the recordings of a channel are kept outside of the home. */
@Component({
  selector: 'app-device-cloudstorage',
  template: `
    <app-modal-frame [heading]="'DAHUA_DEVICE_CLOUDSTORAGE_SETTINGS' | tp">
      <app-refresh-button slot="bar" [of]="storage" />
      <div class="page-body">
        <ng-container *appLoaded="storage; let storage; waits: setting.waits()">
          <h2 class="caps">{{ 'DAHUA_DEVICE_CURRENT_CLOUDSTORAGE' | tp }}</h2>
          <ion-card>
            @if (storage.facts; as facts) {
              <dl class="facts">
                @for (fact of facts; track fact.text) {
                  <div>
                    <dt>{{ fact.text | tp }}</dt>
                    <dd>{{ fact.value }}</dd>
                  </div>
                }
              </dl>
            } @else {
              <ion-item lines="none">{{ 'DAHUA_DEVICE_NO_CLOUDSTORAGE' | tp }}</ion-item>
            }
          </ion-card>
          <h2 class="caps">{{ 'DAHUA_DEVICE_NEW_CLOUDSTORAGE' | tp }}</h2>
          <ion-card>
            <ion-radio-group [value]="newStorageId()" (ionChange)="newStorageId.set($event.detail.value)">
              @for (strategy of STRATEGIES; track strategy.id) {
                <ion-item [lines]="$last ? 'none' : 'inset'">
                  <ion-radio labelPlacement="end" justify="start" [value]="strategy.id" [disabled]="!storage.openings.includes(strategy.id)">
                    <div class="strategy">
                      <b>{{ strategy.name }}</b>
                      <p>{{ strategy.description }}</p>
                    </div>
                  </ion-radio>
                </ion-item>
              }
            </ion-radio-group>
          </ion-card>
        </ng-container>
      </div>
      @if (newStorageId()) {
        <ion-footer class="ion-no-border">
          <div class="page-foot">
            <app-busy-button [busy]="!!work.running()" (click)="saveNewStorage()">{{ 'SAVE' | tp }}</app-busy-button>
          </div>
        </ion-footer>
      }
    </app-modal-frame>
  `,
  styles: `
    .strategy {
      padding-block: 8px;
      white-space: normal;
    }
    b {
      font-weight: 500;
    }
    p {
      margin: 4px 0 0;
      font-size: var(--app-text-small);
    }
  `,
  imports: [
    BusyButtonComponent,
    IonCard,
    IonFooter,
    IonItem,
    IonRadio,
    IonRadioGroup,
    LoadedDirective,
    ModalFrameComponent,
    RefreshButtonComponent,
    TranslatePipe,
  ],
})
export class DeviceCloudstorageComponent implements OnInit {
  readonly own = ownModal();
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);

  readonly device = input.required<DahuaDevice>();
  readonly channelId = input.required<string>();
  protected readonly setting = cameraSetting(this.device);

  protected readonly STRATEGIES = STRATEGIES;
  protected readonly newStorageId = signal<StrategyId | undefined>(undefined);
  protected readonly work = oneAtATime<'open'>();
  /** When the shown storage ends. Whatever is bought lasts longer: by that a purchase is recognised. */
  private endsAt: string | null | undefined;

  protected readonly storage = this.setting.read(async (sdk, deviceId) => {
    this.newStorageId.set(undefined);
    const current = await sdk.getDeviceCloud(deviceId, this.channelId());
    this.endsAt = current.endTime;
    this.setting.log('DAHUA_DEVICE_CURRENT_CLOUDSTORAGE', { channelId: this.channelId(), currentCloudStorage: current });
    const openings: StrategyId[] = [];
    let failure: unknown;
    for (const { id } of STRATEGIES) {
      try {
        if (Number((await sdk.queryCloudRecordCallNum(id)).callNum) > 0) openings.push(id);
      } catch (error) {
        failure = error;
      }
    }
    const { name, strategyId, strategyStatus, beginTime, endTime } = current;
    const status = Number(strategyStatus ?? (name || strategyId ? undefined : NONE));
    const facts: [TextKey, string | null | undefined][] = [
      ['DAHUA_DEVICE_CLOUDSTORAGE_NAME', name],
      ['DAHUA_DEVICE_CLOUDSTORAGE_TYPE', STRATEGIES.find(({ id }) => id === Number(strategyId))?.name],
      ['DAHUA_DEVICE_CLOUDSTORAGE_STATUS', this.tp.transform(STATES[status] ?? 'UNKNOWN')],
      ['DAHUA_DEVICE_CLOUDSTORAGE_START', beginTime],
      ['DAHUA_DEVICE_CLOUDSTORAGE_END', endTime],
    ];
    return new Gathered({ openings, facts: status === NONE ? undefined : facts.flatMap(([text, value]) => (value ? { text, value } : [])) }, failure);
  });

  ngOnInit(): void {
    void this.storage.run();
  }

  protected saveNewStorage(): Promise<void> {
    const newStorageId = this.newStorageId()!;
    return this.work.run('open', async () => {
      const channelId = this.channelId();
      try {
        await this.setting.change(
          (sdk, deviceId) => sdk.openCloudRecord(deviceId, channelId, newStorageId, null),
          async (sdk, deviceId) => {
            const { strategyId, endTime } = await sdk.getDeviceCloud(deviceId, channelId);
            return Number(strategyId) === newStorageId && endTime !== this.endsAt;
          },
        );
        this.setting.log('DAHUA_DEVICE_NEW_CLOUDSTORAGE', { channelId, newStorageId });
        this.setting.saved();
      } catch (error) {
        this.logger.tell(error);
      }
      // Also after a failure: it may have worked, and the openings are limited.
      await this.storage.run();
    });
  }
}
