import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import type { ControlCameraEntry } from '#core/records/stored-values';
import { CurrentPanel } from '#panel/current-panel';
import type { DahuaDevice } from './camera-records.ts';

/** Which channels of the open panel's cameras stand on its control page, on this phone. */
@Injectable()
export class CameraChoice {
  private readonly current = inject(CurrentPanel);
  private readonly store = inject(Store);

  /** Also the channels that people don't want there. */
  async read(): Promise<readonly ControlCameraEntry[]> {
    const stored: unknown = await this.store.get(await this.key());
    return Array.isArray(stored) ? (stored as ControlCameraEntry[]) : [];
  }

  async save(entries: readonly ControlCameraEntry[]): Promise<void> {
    await this.store.set(await this.key(), [...entries]);
  }

  private async key(): Promise<`controlPageDahuaDevices-${string}`> {
    return `controlPageDahuaDevices-${(await this.current.read()).id}`;
  }
}

export const isOf =
  (camera: { deviceId: string }, channel: { channelId: string }) =>
  ({ deviceId, channelId }: ControlCameraEntry): boolean =>
    deviceId === camera.deviceId && String(channelId) === channel.channelId;

/** The entries as they are, then the channels that have none yet. */
export function withNewChannels(entries: readonly ControlCameraEntry[], cameras: readonly DahuaDevice[]): ControlCameraEntry[] {
  const added = cameras.flatMap(camera =>
    camera.channels
      .filter(channel => !entries.some(isOf(camera, channel)))
      .map(({ channelId, channelName }) => ({ deviceName: camera.name, channelName, deviceId: camera.deviceId, channelId, show: false, image: null })),
  );
  return [...entries, ...added];
}
