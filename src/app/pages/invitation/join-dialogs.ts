import { DestroyRef, Injectable, inject } from '@angular/core';
import type { SignedIn } from '#core/accounts/vendor-sign-in.service';
import type { AccountRecord, SystemRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { AjaxAddPage } from './ajax-add.page.ts';
import { PanelNamePage } from './panel-name.page.ts';

/** The questions on the way into a system. Undefined when one was closed; who has left the page isn't asked any more. */
@Injectable()
export class JoinDialogs {
  private readonly destroyRef = inject(DestroyRef);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  /** The token of a silent sign-in. Only when there is no password or the vendor refuses it, `ask` asks people for one. */
  async tokenOf(result: SignedIn, ask: () => Promise<string | undefined>): Promise<string | undefined> {
    if ('token' in result) return result.token;
    const { failure, error } = result;
    if (failure !== 'refused' && failure !== 'no-password') {
      void this.logger.addLogItem('1_STEP_PIN_INV_ERROR', { failure });
      throw error ?? new Error('The vendor gave no token');
    }
    if (error) void this.logger.handleError(error);
    return this.unlessLeft(ask);
  }

  panelName(): Promise<string | undefined> {
    return this.unlessLeft(() => {
      void this.logger.addLogItem('2_STEP_PIN_INV_OK', { info: 'SUCCESSFUL_AUTH_TO_VENDOR, PANEL NAME MODAL SHOWS' });
      return this.modals.open(PanelNamePage, {}, { cssClass: 'modal-50' });
    });
  }

  /** Asks for the panel's code. The record lacks it when the invitation was sent again from a phone that had forgotten the code. */
  userCode(): Promise<string | undefined> {
    const accept = ({ userCode }: { userCode: string }) => {
      const isCode = /^\d{4,8}$/.test(userCode);
      if (!isCode) this.logger.say('USER_CODE_4_8_DIGIT', 2500, 'top');
      return isCode;
    };
    const field = { text: this.tp.transform('USER_CODE'), isCode: true };
    return this.unlessLeft(async () => {
      const message = this.tp.transform('INVITER_KNOWS_CODE');
      return (await this.overlays.presentInputs(this.tp.transform('USER_CODE'), { userCode: field }, { message, accept }))?.userCode;
    });
  }

  /** Asks for the hub's name, and brings the hub into the user's account. */
  hubName(panel: SystemRecord, user: AccountRecord, token: string, uid: string): Promise<string | undefined> {
    return this.unlessLeft(() => this.modals.open(AjaxAddPage, { panel, token, uid, user }, { cssClass: 'mini-modal' }));
  }

  private async unlessLeft<T>(ask: () => Promise<T | undefined>): Promise<T | undefined> {
    return this.destroyRef.destroyed ? undefined : ask();
  }
}
