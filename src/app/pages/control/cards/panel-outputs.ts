import { DestroyRef, Injectable, inject } from '@angular/core';
import { Gathered, load } from '#core/reading/load';
import { Outputs, type Output } from '#panel/outputs';
import { ControlContext } from '../control-context.ts';
import { LatestEvents } from './latest-events.ts';

/** Milliseconds until the log holds what was switched. */
const LOGGED = { crow: 1500, ajax: 2200 };

/** What can be switched in the open panel, and its smart locks: both cards show the same reading. */
@Injectable()
export class PanelOutputs {
  private readonly context = inject(ControlContext);
  private readonly events = inject(LatestEvents);
  private readonly outputs = inject(Outputs);

  readonly reading = load(() => this.read(), { onError: error => this.context.readingFailed(error), renews: this.context.renews });

  private readonly timers = new Set<ReturnType<typeof setTimeout>>();

  constructor() {
    this.context.atEachReload(() => this.reading.run(), this.reading);
    inject(DestroyRef).onDestroy(() => this.timers.forEach(clearTimeout));
  }

  /** Done when the panel took it. */
  async switch(output: Output, isOn: boolean): Promise<void> {
    const shown = this.reading.state();
    let withOutputs = false;
    try {
      await this.outputs.switch(output, isOn);
      // The outputs are read again when their list was read anew meanwhile, and always for a lock: nobody shall take an open door for a locked one.
      withOutputs = output.isLock || this.reading.state() !== shown;
      this.reading.update(outputs => outputs.map(other => (other.id === output.id ? { ...other, isOn } : other)));
    } catch (error) {
      void this.reading.run();
      throw error;
    } finally {
      this.readEvents(withOutputs);
    }
  }

  private readEvents(withOutputs: boolean): void {
    const timer = setTimeout(
      () => {
        this.timers.delete(timer);
        void this.events.reading.run();
        if (withOutputs) void this.reading.run();
      },
      this.context.type() === 'ajax' ? LOGGED.ajax : LOGGED.crow,
    );
    this.timers.add(timer);
  }

  /** Those of a PowerManage panel have a page of their own. */
  private async read(): Promise<Gathered<Output[]>> {
    return (await this.context.current()).type === 'tyco' ? new Gathered([]) : this.outputs.list();
  }
}
