import { Injectable, inject } from '@angular/core';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';
import { leavesDoubt } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { ValidationPatterns } from '#ui/fields/validation-patterns';
import { OpenHub } from '#panel/hub/open-hub';
import { isTaken } from './access-codes.service.ts';

interface Typed {
  code: string;
  codeConfirm: string;
}

type CarryOut = (order: () => Promise<unknown>) => Promise<unknown>;

/** Sets an access code, or its duress code: the one to type when somebody is forced to. */
@Injectable()
export class CodeDialog {
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);
  private readonly work = oneAtATime<'save'>();

  /** The dialog stays until the hub has taken the code, because it can't be read back. `carryOut` wraps the order. */
  async presentCodeAlert(accessCodeId: string, isDuress: boolean, carryOut: CarryOut = order => order()): Promise<void> {
    const text = (access: TextKey, duress: TextKey) => this.tp.transform(isDuress ? duress : access);
    await this.overlays.presentInputs(
      text('UPDATE_ACCESS_CODE', 'UPDATE_DURESS_CODE'),
      {
        code: { text: text('ACCESS_CODE', 'DURESS_CODE'), isCode: true },
        codeConfirm: { text: text('ACCESS_CODE_CONFIRM', 'DURESS_CODE_CONFIRM'), isCode: true },
      },
      {
        subHeader: text('AC_UPDATE_INFO', 'DC_UPDATE_INFO'),
        message: isDuress ? this.tp.transform('EMPTY_TO_DELETE') : undefined,
        ok: 'SAVE',
        accept: async typed => {
          const fault = faultOf(typed, isDuress);
          if (fault) this.logger.say(fault, 2000);
          return !fault && this.save(typed.code, () => carryOut(() => this.send(accessCodeId, isDuress, typed.code)));
        },
      },
    );
  }

  private send(accessCodeId: string, isDuress: boolean, newPassword: string): Promise<unknown> {
    const remove = () => this.hub.order('deleteAccessCodeDuressPassword', { accessCodeId }).then(() => true);
    if (!newPassword) return carryOutOnce()(remove, remove); // nobody can read whether there is a code, but it can be deleted again
    return this.hub.order(isDuress ? 'updateAccessCodeDuressPassword' : 'updateAccessCodePassword', { accessCodeId, newPassword });
  }

  private async save(newPassword: string, send: () => Promise<unknown>): Promise<boolean> {
    let isSaved = false;
    await this.work.run('save', async () => {
      try {
        await send();
        isSaved = true;
      } catch (error) {
        if (newPassword && leavesDoubt(error)) return this.logger.tell(error, 'CODE_MAYBE_CHANGED', 5000);
        return this.logger.tell(error, isTaken(error) ? 'CODE_ALREADY_USE' : 'ERRORMESSAGE', 2500);
      }
      if (newPassword) this.logger.say('UPDATED_SUCC', 1500);
      else this.logger.say('DURESS_CODE_DELETED', 2500);
    });
    return isSaved;
  }
}

/** Only who leaves both fields of the duress code empty wants to delete it. */
function faultOf({ code, codeConfirm }: Typed, isDuress: boolean): TextKey | undefined {
  if (isDuress && !code && !codeConfirm) return undefined;
  if (!isDuress && (!code || !codeConfirm)) return 'INVALID_CODE';
  if (code !== codeConfirm) return 'CODES_NOT_MATCH';
  return ValidationPatterns.accessCode.test(code) ? undefined : 'CODE_4_6_DIGIT';
}
