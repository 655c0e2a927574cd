import { Injectable, inject } from '@angular/core';
import { LoggerService } from '#core/logger.service';
import { Modals } from '#core/modals';
import type { OpenPanel } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import type { Edited } from './zone-edit.page.ts';

/** What people do with a zone or a device, whichever vendor it is of. */
@Injectable()
export class ZoneActions {
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly tp = inject(TranslatePipe);
  private isEditing = false;

  /** Whether the command was taken. If not, the user has been told. */
  async run(panel: OpenPanel, command: () => Promise<void>): Promise<boolean> {
    try {
      await command();
      return true;
    } catch (error) {
      const isTold = await this.logger.handlePanelError(panel, error);
      if (!isTold) this.logger.showToast(this.tp.transform('SOMETHING_WRONG'));
      return false;
    }
  }

  /** Whether it was changed. */
  async edit(zone: Edited): Promise<boolean> {
    if (this.isEditing) return false;
    this.isEditing = true;
    try {
      const { ZoneEditPage } = await import('./zone-edit.page.ts');
      return (await this.modals.open(ZoneEditPage, { zone }, { cssClass: 'mini-modal' })) === 'CHANGED';
    } finally {
      this.isEditing = false;
    }
  }
}
