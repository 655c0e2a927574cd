import { inject } from '@angular/core';
import { load, type Gathered, type Load } from '#core/load';
import { LoggerService } from '#core/logger.service';

/** `load` for the open hub. Its cloud counts requests: what is old is marked, but not read by itself. */
export function loadOfHub<T>(read: () => Promise<T | Gathered<T>>): Load<T> {
  const logger = inject(LoggerService);
  return load(read, error => void logger.handleError(error), { renews: () => false });
}
