import { inject } from '@angular/core';
import type { AfterNews } from '#core/freshness';
import { load, type Gathered, type Load } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { OpenHub } from './open-hub.ts';

/**
 * `load` for the open hub. Its cloud counts requests: what is old is marked, but not read by itself. A change that is on its way
 * is waited for, because the answer wouldn't know it.
 */
export function loadOfHub<T>(read: () => Promise<T | Gathered<T>>, afterNews?: AfterNews): Load<T> {
  const hub = inject(OpenHub);
  const logger = inject(LoggerService);
  const readSettled = async () => {
    await hub.settled();
    return read();
  };
  return load(readSettled, error => void logger.handleError(error), { renews: () => false, ...(afterNews && { afterNews }) });
}
