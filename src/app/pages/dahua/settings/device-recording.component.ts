import { Component, computed, inject, input, signal, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { Unsaved } from '#core/changing/unsaved';
import { valueOf, type Shown } from '#core/reading/load';
import { isSame, withChanges } from '#core/records/changes';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { DaysComponent } from '#ui/fields/days.component';
import { TimeButtonComponent } from '#ui/fields/time-button.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { DahuaDevice, RecordRule } from '#panel/dahua/camera-records';
import type { DahuaSDKService } from '#panel/dahua/dahua-sdk.service';
import { cameraSetting } from './camera-setting.ts';
import { RefreshButtonComponent } from './refresh-button.component.ts';

/** The platform's names. */
const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'] as const;
const WEEK = DAYS.map(value => ({ value, text: value.slice(0, 3).toUpperCase() as TextKey }));

/** Times are empty until they are chosen. */
interface Rule {
  id: number;
  beginTime: string;
  endTime: string;
  period: readonly string[];
  /** The rule as the camera gave it. */
  record?: object;
  isChanged?: boolean;
}

const toRule = (record: RecordRule, index: number): Rule => {
  const { beginTime, endTime, period } = record;
  return { id: index + 1, beginTime, endTime, period: (period ?? '').split(',').filter(Boolean), record };
};
const isAsItCame = ({ record, isChanged }: Rule): boolean => !!record && !isChanged;
const toRecord = (rule: Rule): object =>
  isAsItCame(rule) ? rule.record! : { ...rule.record, beginTime: rule.beginTime, endTime: rule.endTime, period: rule.period.join(',') };

/** When a channel records to the camera's memory card. */
@Component({
  selector: 'app-device-recording',
  templateUrl: './device-recording.component.html',
  imports: [
    BusyButtonComponent,
    DaysComponent,
    IonButton,
    IonCard,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    LoadedDirective,
    ModalFrameComponent,
    RefreshButtonComponent,
    TimeButtonComponent,
    TranslatePipe,
  ],
})
export class DeviceRecordingComponent implements OnInit {
  readonly own = ownModal();
  private readonly logger = inject(LoggerService);
  private readonly unsaved = inject(Unsaved);

  readonly device = input.required<DahuaDevice>();
  readonly channelId = input.required<string>();
  protected readonly setting = cameraSetting(this.device);

  protected readonly WEEK = WEEK;
  protected readonly recordingRules = signal<readonly Rule[]>([]);
  private readonly hasChanges = signal(false);
  protected readonly work = this.own.finishes(oneAtATime<'save'>());

  protected readonly plan = this.setting.read(async (sdk, deviceId) => {
    const { rules } = await sdk.queryLocalRecordPlan(deviceId, this.channelId());
    this.setting.log('DAHUA_DEVICE_GET_LOCAL_RECORD', { recording: rules.found });
    this.recordingRules.set(rules.found.map(toRule));
    this.hasChanges.set(false);
    // In an object: an empty list that is old would be hidden behind a note, and with it the rules that people have just added.
    return rules.map(found => ({ rules: found }));
  });
  /** Asks before the plan is read anew: what isn't saved would be lost. */
  protected readonly shown: Shown<unknown> = {
    ...this.plan,
    run: async () => {
      if (!this.hasChanges() || (await this.unsaved.ask())) await this.plan.run();
    },
  };
  /** Only a plan that was read can be saved: else people would change what they don't see. */
  protected readonly canSave = computed(
    () => this.setting.isRead() && this.recordingRules().every(rule => isAsItCame(rule) || (rule.beginTime && rule.endTime)),
  );

  ngOnInit(): void {
    this.own.guard(async () => !this.hasChanges() || this.unsaved.ask());
    void this.plan.run();
  }

  protected async cancel(): Promise<void> {
    this.hasChanges.set(false);
    await this.own.close();
  }

  protected addRule(): void {
    this.edit(rules => [...rules, { id: Math.max(0, ...rules.map(({ id }) => id)) + 1, beginTime: '', endTime: '', period: [] }]);
  }

  protected removeRule({ id }: Rule): void {
    this.edit(rules => rules.filter(rule => rule.id !== id));
  }

  protected change({ id }: Rule, change: Partial<Rule>): void {
    this.edit(rules => rules.map(rule => (rule.id === id ? { ...rule, ...change, isChanged: true } : rule)));
  }

  protected choose(rule: Rule, days: readonly string[]): void {
    this.change(rule, { period: DAYS.filter(day => days.includes(day)) });
  }

  private edit(change: (rules: readonly Rule[]) => readonly Rule[]): void {
    this.recordingRules.update(change);
    this.hasChanges.set(true);
  }

  protected setRecording(): Promise<void> {
    return this.work.run('save', async () => {
      const [shown, typed] = [valueOf(this.plan)?.rules ?? [], this.recordingRules().map(toRecord)];
      try {
        const read = async (sdk: DahuaSDKService, deviceId: string) => {
          const { records } = await sdk.queryLocalRecordPlan(deviceId, this.channelId()); // others change it, too
          return { records, rules: withChanges(records, shown, typed) };
        };
        const rules = await this.setting.change(
          async (sdk, deviceId) => {
            const { rules } = await read(sdk, deviceId);
            await sdk.setLocalRecordPlanRules(deviceId, this.channelId(), rules);
            return rules;
          },
          async (sdk, deviceId) => {
            const { records, rules } = await read(sdk, deviceId);
            return isSame(records, rules) && rules;
          },
        );
        this.setting.log('DAHUA_DEVICE_SET_LOCAL_RECORD', { rules });
        this.setting.saved();
      } catch (error) {
        this.logger.tell(error);
      }
      await this.plan.run();
    });
  }
}
