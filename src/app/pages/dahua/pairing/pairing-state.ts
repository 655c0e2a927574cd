import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';
import type { TextKey } from '#core/texts/translate.service';
import type { DeviceBeforeBind, FoundCamera } from '#panel/dahua/camera-records';
import { needsPassword, takesPassword, type Card, type Instruction, type Label } from './next-step.ts';
import { Wait } from './wait.ts';

export type ShownCard = Card | 'scan' | 'power' | 'networks' | 'listening' | 'in-hotspot';

export function withoutSecrets({ sc: _, devicePwd: __, regCode: ___, ...shown }: DeviceBeforeBind): object {
  return shown;
}

/** What the person sees while a camera is being added, and which of its steps still counts. */
@Injectable()
export class PairingState {
  private readonly logger = inject(LoggerService);

  readonly card = signal<ShownCard>('scan');
  readonly isBusy = signal(false);
  readonly label = signal<Label | undefined>(undefined);
  readonly info = signal<DeviceBeforeBind | undefined>(undefined);
  readonly instructions = signal<readonly Instruction[]>([]);
  /** The name of the camera's own network. */
  readonly hotspot = signal('');
  /** The phone didn't get into that network by itself. */
  readonly joinsByHand = signal(false);
  readonly networks = signal<readonly string[]>([]);
  /** The name that the form proposes for the home's network. People may type another one. */
  readonly wifi = signal('');
  /** The camera was told a network. Who has to do that again may have mistyped its password. */
  readonly wasTold = signal(false);
  readonly wait = signal<Wait | undefined>(undefined);
  /** The camera as the phone sees it in its network; null: it doesn't. */
  readonly found = signal<FoundCamera | null | undefined>(undefined);
  /** Why adding the camera may have failed. */
  readonly hints = computed(() => {
    const [found, info] = [this.found(), this.info()];
    const hints: [TextKey, boolean][] = [
      ['DAHUA_WIFI_MAYBE_MISTYPED', this.wasTold() && !found],
      ['DAHUA_DEVICE_NEED_INIT', !!found && needsPassword(found)],
      ['DAHUA_DEVICE_NOT_SUPPORT_INIT', !!found && needsPassword(found) && !takesPassword(found)],
      ['DAHUA_DEVICE_STATUS_UNBIND', info?.bindStatus === 'unbind'],
      ['DAHUA_DEVICE_STATUS_OFFLINE', info?.status === 'offline'],
    ];
    return hints.flatMap(([text, holds]) => (holds ? text : []));
  });

  /** What was decided so far: the log shows it to those who help people. */
  steps: string[] = [];
  private current = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.begin();
      this.summarise();
    });
  }

  /** Begins a step, and ends what ran before. Returns a function that tells whether the step still counts. */
  begin(): () => boolean {
    this.current++;
    this.wait()?.end('replaced');
    return this.present();
  }

  /** The same function for the step that runs now. */
  present(): () => boolean {
    const mine = this.current;
    return () => mine === this.current;
  }

  /** As `begin`, for a command that the platform or the camera has to answer. */
  beginWork(): () => boolean {
    const isCurrent = this.begin();
    this.isBusy.set(true);
    return isCurrent;
  }

  /** As `begin`, for a step that the person sees, with the seconds that it may take. */
  show(card: ShownCard, seconds?: number): () => boolean {
    const isCurrent = this.begin();
    this.isBusy.set(false);
    this.card.set(card);
    this.wait.set(seconds ? new Wait(seconds) : undefined);
    return isCurrent;
  }

  /** For work whose failure stops nothing. */
  async quietly<Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    try {
      return await work();
    } catch (error) {
      void this.logger.handleError(error);
      return undefined;
    }
  }

  /** The camera's safety code, from its label or else from the platform. Empty when neither has it. */
  codeOf({ sc }: DeviceBeforeBind): string {
    return this.label()!.safetyCode || String(sc ?? '');
  }

  log(title: string, more: object = {}): void {
    void this.logger.addLogItem(title, { deviceSerialNumber: this.label()?.serial, ...more });
  }

  summarise(): void {
    if (!this.steps.length) return;
    const [found, info] = [this.found(), this.info()];
    this.log('DAHUA_ADD_DEVICE_DEBUGINFO', {
      debugSteps: this.steps,
      ...(found && { isDeviceNeedInit: needsPassword(found), isDeviceSupportInit: takesPassword(found) }),
      ...(info && withoutSecrets(info)),
    });
    this.steps = [];
  }
}
