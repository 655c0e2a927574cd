import { Injectable, inject } from '@angular/core';
import { AppUpdate } from '#platform/phone/app-update';
import { CameraPhone } from '#platform/phone/camera-phone';
import { Device } from '#platform/phone/device';
import { Positions } from '#platform/phone/positions';
import { Freshness } from '#core/reading/freshness';
import { AppLog } from '#core/records/app-log';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';

/** Offers people newer versions of the app, where the phone's store can. */
@Injectable({ providedIn: 'root' })
export class InappUpdateService {
  private readonly cameras = inject(CameraPhone);
  private readonly device = inject(Device);
  private readonly freshness = inject(Freshness);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly positions = inject(Positions);
  private readonly updates = inject(AppUpdate);
  /** Who declines may be in a hurry to disarm: the next start of the app asks again. */
  private hasAsked = false;

  /** Nobody waits for it, nor hears of a failure. */
  async checkUpdate(): Promise<void> {
    const current = this.log.appData?.versionCode;
    if (this.device.platform !== 'android' || !current) return;
    try {
      const update = await this.updates.offered(this.mayEnd);
      if (!update) return;
      void this.log.add('UPDATE_AVAILABLE', { current, update });
      if (this.hasAsked) return;
      this.hasAsked = true;
      void this.log.add((await this.updates.start(this.mayEnd)) || 'UPDATE_NOT_STARTED', { current, update });
    } catch (error) {
      void this.logger.handleError(error);
    }
  }

  /** Installing an update ends the app. So that waits until people leave the app from its control page, while nothing runs that it would cut off. */
  private readonly mayEnd = (): boolean =>
    location.pathname.endsWith('/control') &&
    !document.querySelector('ion-modal:not(.overlay-hidden)') &&
    !this.overlays.isPageBlocked() &&
    !this.freshness.hasOrders() &&
    !this.positions.isFollowed &&
    !this.cameras.screens;
}
