import { Injectable, computed, inject } from '@angular/core';
import { hasFailed, load } from '#core/load';
import { TycoAlarms, TycoTroubles } from '#core/powermanage-alarms';
import type { OpenPanel } from '#core/session.service';
import { SdkService } from '#sdk/sdk.service';
import { ControlContext } from '../control-context.ts';

type PowerManage = Extract<OpenPanel, { type: 'tyco' }>['tyco'];

/** Alarms and troubles that a PowerManage server keeps for the open panel. Other vendors have no such lists. */
@Injectable()
export class PanelWarnings {
  private readonly context = inject(ControlContext);
  private readonly sdk = inject(SdkService);

  readonly alarms = this.list(async panel => TycoAlarms.parse(await this.sdk.getAlarmsTyco(panel)));
  readonly troubles = this.list(async panel => TycoTroubles.parse(await this.sdk.getTroublesTyco(panel)));

  private readonly states = computed(() => [this.alarms.state(), this.troubles.state()]);
  readonly isUnknown = computed(() => this.states().some(hasFailed));
  /** Only what was read just now may say so. */
  readonly hasNone = computed(() => this.states().every(state => state.status === 'ready' && !state.outdated && !state.value.length));

  constructor() {
    this.context.atEachReload(() => this.read());
  }

  async read(): Promise<void> {
    await Promise.all([this.alarms.run(), this.troubles.run()]);
  }

  private list<T>(read: (panel: PowerManage) => Promise<T[]>) {
    return load(
      async () => {
        const panel = await this.context.current();
        return panel.type === 'tyco' ? read(panel.tyco) : [];
      },
      error => this.context.readingFailed(error),
    );
  }
}
