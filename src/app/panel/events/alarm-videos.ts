import { Injectable, inject } from '@angular/core';
import { Device } from '#platform/phone/device';
import type { OpenPanel } from '#core/accounts/session.service';
import { LoggerService } from '#core/screen/logger.service';
import { Modals, type InputsOf } from '#core/screen/modals';
import { mentions } from '#core/texts/failure-text';
import { tycoTime } from '#core/texts/shown-time';
import { SdkService } from '#sdk/sdk.service';
import { CurrentPanel } from '#panel/current-panel';
import type { PanelEvent } from './panel-event.ts';
import { clipFormat, TycoAlarmPreviews, TycoVideoClip, type TycoAlarm, type TycoAlarmPreview } from './tyco-alarms.ts';
import type { VideoPlayPage } from './video-play.page.ts';

type Tyco = Extract<OpenPanel, { type: 'tyco' }>['tyco'];

/** Opens what the cameras of a PowerManage panel filmed. */
@Injectable()
export class AlarmVideos {
  private readonly current = inject(CurrentPanel);
  private readonly device = inject(Device);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly sdk = inject(SdkService);

  /** Only for events whose `video` is set. */
  async open(event: PanelEvent): Promise<void> {
    if (!event.video) return;
    await this.show(async panel => {
      const { found: videos } = TycoAlarmPreviews.parse(await this.sdk.getAlarmPreviews({ ...panel, id: event.event! }));
      return videos.length ? { videos, event } : undefined;
    });
  }

  /** Plays what the alarm's own camera filmed. `videos` has the clips of all cameras. */
  async openAlarm(alarm: TycoAlarm, videos: readonly TycoAlarmPreview[]): Promise<void> {
    const { evt_id, zone, datetime } = alarm;
    await this.show(async panel => {
      const clip = { ...panel, id: evt_id!, id2: zone!, format: clipFormat(this.device.platform) };
      const { path, location } = TycoVideoClip.parse(await this.sdk.getAlarmVideo(clip));
      return {
        url: path,
        location: location ?? undefined,
        timestamp: datetime ? tycoTime(datetime) : undefined,
        zone: zone ?? undefined,
        alarm,
        videos,
      };
    });
  }

  /** Opens the player, and resolves when it is closed. */
  private async show(look: (panel: Tyco) => Promise<InputsOf<VideoPlayPage> | undefined>): Promise<void> {
    const panel = await this.current.read();
    if (panel.type !== 'tyco') return;
    try {
      const inputs = await look(panel.tyco);
      if (!inputs) return this.logger.say('NO_VIDEO_YET', 2500);
      const { VideoPlayPage } = await import('./video-play.page.ts');
      await this.modals.open(VideoPlayPage, inputs, { cssClass: 'picture-view-modal' });
    } catch (error) {
      await this.logger.handlePanelError(panel, error);
      this.logger.tell(error, mentions(error, 'PanelNotConnected') ? 'PANEL_NOT_CONNECTED' : 'SOMETHING_WRONG', 2500);
    }
  }
}
