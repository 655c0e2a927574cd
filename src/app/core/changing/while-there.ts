import { inject } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';
import type { OwnModal } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';

/**
 * For a window about something that others may delete meanwhile. Then a change of it fails: people read why, and the window closes
 * with `answer`, as if they had deleted it there themselves. "Not found" alone doesn't prove a deletion: so `isThere` asks the list.
 *
 *     private readonly whileThere = whileThere(this.own, async () => (await this.home().readRooms()).some(…), () => 'CHANGED');
 *     await this.whileThere(() => this.home().changeRoom(…));
 */
export function whileThere<Answer>(own: Pick<OwnModal<Answer>, 'close'>, isThere: () => Promise<boolean>, answer: () => Answer) {
  const logger = inject(LoggerService);
  const overlays = inject(Overlays);
  return async <T>(change: () => Promise<T>): Promise<T> => {
    try {
      return await change();
    } catch (error) {
      const { status, code } = (error ?? {}) as { status?: number; code?: unknown };
      if ((status === 404 || code === 'not-found') && !(await isThere().catch(() => true))) {
        logger.markTold(error);
        logger.say('DELETED_MEANWHILE', 3000);
        await overlays.endQuestions();
        await own.close(answer());
      }
      throw error;
    }
  };
}
