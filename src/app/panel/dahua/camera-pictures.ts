import { pause } from '#platform/pause';
import type { LoggerService } from '#core/screen/logger.service';
import { asReceived, isAwake, type DahuaChannel, type DahuaDevice } from './camera-records.ts';
import type { CameraView, ChannelView } from './camera-views.ts';
import type { DahuaDevicesService } from './dahua-devices.service.ts';

/** How often a picture is loaded before the camera itself is asked for one. */
const TRIES = 5;
/** Milliseconds until a camera has stored a new picture at the address that the platform tells before. */
const UNTIL_STORED = 5000;

/** The view that shows the pictures. */
interface Views {
  find(camera: DahuaDevice): CameraView | undefined;
  change(camera: DahuaDevice, channel: DahuaChannel, edit: (view: ChannelView) => Partial<ChannelView>): void;
  /** Returns a function that tells whether new pictures have been asked for since. */
  untilNext(): () => boolean;
}

/** Takes single pictures with cameras, and looks after them until they are seen. */
export class CameraPictures {
  private readonly devices: DahuaDevicesService;
  private readonly logger: LoggerService;
  private readonly views: Views;
  private readonly failures = new Map<string, number>();

  constructor(devices: DahuaDevicesService, logger: LoggerService, views: Views) {
    [this.devices, this.logger, this.views] = [devices, logger, views];
  }

  /** New pictures are about to be taken: each has all its tries. */
  begin(): void {
    this.failures.clear();
  }

  async take(camera: DahuaDevice, channel: DahuaChannel): Promise<void> {
    const isOver = this.views.untilNext();
    if (this.isAwakeNow(camera, channel)) {
      try {
        const { url } = await this.devices.ask(sdk => sdk.setDeviceSnap(camera.deviceId, channel.channelId));
        if (!url) return this.views.change(camera, channel, () => ({ picture: null }));
        void pause(UNTIL_STORED).then(() => isOver() || this.views.change(camera, channel, () => ({ picture: url })));
        return;
      } catch (error) {
        void this.logger.handleError(error);
      }
    }
    await this.askCamera(camera, channel);
  }

  private isAwakeNow(camera: DahuaDevice, channel: DahuaChannel): boolean {
    return isAwake(this.views.find(camera)?.camera ?? camera, channel);
  }

  /**
   * Asks the camera itself for a picture, which only works on phones. Until it comes, the last one stays only where a sign says that
   * the camera sleeps or is offline.
   */
  private async askCamera(camera: DahuaDevice, channel: DahuaChannel): Promise<void> {
    this.views.change(camera, channel, ({ picture }) => ({ picture: (!this.isAwakeNow(camera, channel) && picture) || null }));
    const jpeg = await this.devices.ask(async sdk => {
      await sdk.initializeSDK(); // another panel's doorbell may have used it since
      return sdk.getSnapShot(asReceived(camera), channel.channelId);
    });
    if (jpeg !== 'null') this.views.change(camera, channel, () => ({ picture: `data:image/jpeg;base64,${jpeg}` }));
  }

  /** A picture didn't load: perhaps the camera is still storing it. */
  async retry(camera: DahuaDevice, { channel, picture }: ChannelView, after: number): Promise<void> {
    const isOver = this.views.untilNext();
    const key = `${camera.deviceId}-${channel.channelId}`;
    const failures = (this.failures.get(key) ?? 0) + 1;
    this.failures.set(key, failures);
    this.views.change(camera, channel, () => ({ picture: failures < TRIES ? undefined : null }));
    if (failures === TRIES) return this.askCamera(camera, channel);
    await pause(after);
    if (failures < TRIES && !isOver()) this.views.change(camera, channel, now => ({ picture: now.picture ?? picture }));
  }
}
