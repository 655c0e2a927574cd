import { Injectable, inject } from '@angular/core';
import type { PanelEvent } from '#core/events/panel-event';
import { LoggerService } from '#core/logger.service';
import { Modals } from '#core/modals';
import { TycoAlarmPreviews } from '#core/powermanage-alarms';
import { SessionService } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { SdkService } from '#sdk/sdk.service';

/** Opens what the cameras of a PowerManage panel filmed. */
@Injectable({ providedIn: 'root' })
export class AlarmVideos {
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly sdk = inject(SdkService);
  private readonly session = inject(SessionService);
  private readonly tp = inject(TranslatePipe);

  /** Only for events whose `video` is set. */
  async open(event: PanelEvent): Promise<void> {
    const panel = await this.session.openPanel();
    if (panel?.type !== 'tyco' || !event.video) return;
    try {
      const videos = TycoAlarmPreviews.parse(await this.sdk.getAlarmPreviews({ ...panel.tyco, id: event.event! }));
      if (!videos.length) return this.logger.showToast(this.tp.transform('NO_VIDEO_YET'), 2500);
      const { VideoPlayPage } = await import('./video-play.page.ts');
      await this.modals.open(VideoPlayPage, { cssClass: 'picture-view-modal', inputs: { pType: 'tyco', videos, event } });
    } catch (error) {
      this.logger.showToast(this.tp.transform('SOMETHING_WRONG'), 2500);
      await this.logger.handlePanelError(panel, error);
    }
  }
}
