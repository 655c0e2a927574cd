import { Component, computed, inject } from '@angular/core';
import { load, valueOf } from '#core/reading/load';
import type { ControlCameraEntry } from '#core/records/stored-values';
import { LoggerService } from '#core/screen/logger.service';
import { CameraBatteryComponent } from '#panel/dahua/camera-battery.component';
import { CameraChoice, isOf } from '#panel/dahua/camera-choice';
import { channelNameOf } from '#panel/dahua/camera-records';
import { CameraViews } from '#panel/dahua/camera-views';
import { ChannelPictureComponent } from '#panel/dahua/channel-picture.component';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { ControlContext } from '../control-context.ts';
import { DashboardCardComponent } from './dashboard-card.component.ts';

/** The views that people want to see as soon as they open their home. Without any chosen the cameras' platform isn't asked. */
@Component({
  selector: 'app-cameras-card',
  template: `
    <app-dashboard-card
      heading="DAHUA_PLAYER"
      icon="videocam"
      page="dahua-devices"
      [loads]="hasChosen() ? [cameras.list] : []"
      [waitsFor]="[choice]"
      [isEmpty]="!shown()?.length"
      (retry)="cameras.reload()"
    >
      @for (its of shown(); track its.view.camera.deviceId + '/' + its.channel.channel.channelId) {
        <app-channel-picture [cameras]="cameras" [camera]="its.view" [channel]="its.channel" [name]="nameOf(its.view.camera, its.channel.channel)">
          @for (battery of its.view.batteries; track $index) {
            <app-camera-battery isPlain [entry]="battery" />
          }
        </app-channel-picture>
      }
    </app-dashboard-card>
  `,
  providers: [CameraChoice],
  imports: [CameraBatteryComponent, ChannelPictureComponent, DashboardCardComponent],
})
export class CamerasCardComponent {
  private readonly choices = inject(CameraChoice);
  private readonly context = inject(ControlContext);
  private readonly devices = inject(DahuaDevicesService);
  private readonly logger = inject(LoggerService);

  protected readonly nameOf = channelNameOf;
  protected readonly choice = load<readonly ControlCameraEntry[]>(() => this.choices.read(), { onError: error => this.context.readingFailed(error) });
  private readonly chosen = computed(() => valueOf(this.choice)?.filter(({ show }) => show));
  protected readonly hasChosen = computed(() => !!this.chosen()?.length);

  protected readonly cameras = new CameraViews(
    async () => {
      const entries = await this.choices.read();
      const cameras = await this.devices.getDevicesList();
      const isThere = ({ deviceId }: ControlCameraEntry) => cameras.found.some(camera => camera.deviceId === deviceId);
      if (!cameras.failure) await this.forget(entries.filter(entry => !isThere(entry)));
      return cameras;
    },
    { wakesAfter: 1000, retriesAfter: 2000, triesAnew: true, shows: (camera, channel) => !!this.chosen()?.some(isOf(camera, channel)) },
    error => void this.logger.handleError(error), // whatever fails here, the home can be armed
  );
  /** In the order in which the settings list them. */
  protected readonly shown = computed(() => {
    const views = valueOf(this.cameras.list)?.flatMap(view => view.channels.map(channel => ({ view, channel })));
    return this.chosen()?.flatMap(entry => views?.find(({ view, channel }) => isOf(view.camera, channel.channel)(entry)) ?? []);
  });

  constructor() {
    this.context.atEachReload(async () => {
      await this.choice.run();
      if (this.hasChosen()) await this.cameras.reload();
    });
    this.context.whenAnswered(() => this.cameras.list.run(), this.cameras.list); // not `reload`, which wakes cameras that sleep: nobody has just come
  }

  /** Cameras that have gone leave the choice. What was chosen since they were asked for stays. */
  private async forget(gone: readonly ControlCameraEntry[]): Promise<void> {
    if (!gone.length) return;
    const entries = await this.choices.read();
    await this.choices.save(entries.filter(({ deviceId }) => !gone.some(entry => entry.deviceId === deviceId)));
  }
}
