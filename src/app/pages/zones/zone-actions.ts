import { Injectable, inject } from '@angular/core';
import type { OpenPanel } from '#core/accounts/session.service';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { CurrentPanel } from '#panel/current-panel';
import type { Renamed } from '#panel/rename.page';

interface Heard {
  supervision_alarm?: boolean | null | undefined;
  battery?: number | null | undefined;
}

/** What people do with a zone or a device, whichever vendor it is of. */
@Injectable()
export class ZoneActions {
  private readonly current = inject(CurrentPanel);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);

  /** Runs the command of a switch. The switch itself finds out what became of a lost answer, and tells a failure. */
  async run(panel: OpenPanel, command: () => Promise<void>): Promise<void> {
    try {
      await command();
    } catch (error) {
      await this.logger.handlePanelError(panel, error);
      throw error;
    }
  }

  /** Lets people change a name. True when they did. */
  async rename({ supervision_alarm, battery }: Heard, form: Omit<Renamed, 'hasLostContact' | 'done'>): Promise<boolean> {
    const { RenamePage } = await import('#panel/rename.page');
    const rename: Renamed['rename'] = (...typed) => this.current.ask(() => form.rename(...typed));
    const what: Renamed = { ...form, rename, hasLostContact: supervision_alarm === true && battery === 0, done: 'NAME_CHANGED' };
    return !!(await this.modals.open(RenamePage, { what }, { cssClass: 'mini-modal' }));
  }
}
