import { Injectable, inject } from '@angular/core';
import { AppUpdate } from '#platform/app-update';
import { Device } from '#platform/device';
import { AppLog } from './app-log.ts';
import { LoggerService } from './logger.service.ts';

/** Offers people newer versions of the app, where the phone's store can. */
@Injectable({ providedIn: 'root' })
export class InappUpdateService {
  private readonly device = inject(Device);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly updates = inject(AppUpdate);
  /** Who declines may be in a hurry to disarm: the next start of the app asks again. */
  private hasAsked = false;

  /** Nobody waits for it, nor hears of a failure. */
  async checkUpdate(): Promise<void> {
    const current = this.log.appData?.versionCode;
    if (this.device.platform !== 'android' || !current) return;
    try {
      const update = await this.updates.offered();
      if (!update) return;
      void this.log.add('UPDATE_AVAILABLE', { current, update });
      if (this.hasAsked) return;
      this.hasAsked = true;
      void this.log.add((await this.updates.start()) || 'UPDATE_NOT_STARTED', { current, update });
    } catch (error) {
      void this.logger.handleError(error);
    }
  }
}
