import { inject } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';
import { isChangeable } from './hub-rights.ts';
import { OpenHub } from './open-hub.ts';

/**
 * For what changes the hub, which its cloud refuses while it is armed. So people hear that before they have typed anything:
 *
 *     private readonly whileDisarmed = whileDisarmed();
 *     if (await this.whileDisarmed(() => this.modals.open(RoomAddPage, {}))) await this.reload();
 *
 * Answers whether anything was ordered meanwhile, however the modal was closed and whatever became of it.
 */
export function whileDisarmed() {
  const hub = inject(OpenHub);
  const logger = inject(LoggerService);
  return async (action: () => Promise<unknown>): Promise<boolean> => {
    const known = hub.rights.hub.value();
    if (known && !isChangeable(known)) {
      logger.say('CANNOT_PERFORM_OPERATION_WHILE_HUB_ARMED', 3000);
      return false;
    }
    return hub.ordersIn(action);
  };
}
