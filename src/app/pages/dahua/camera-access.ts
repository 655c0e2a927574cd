import { Injectable, inject } from '@angular/core';
import { CameraPhone } from '#platform/phone/camera-phone';
import { Store } from '#platform/store';
import type { Gathered } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { CurrentPanel } from '#panel/current-panel';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';

/** What the vendor's part of an Android app needs to find cameras, to show them and to talk through them. */
const PERMISSIONS = [
  'ACCESS_WIFI_STATE',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'ACCESS_NETWORK_STATE',
  'CAMERA',
  'READ_EXTERNAL_STORAGE',
  'WRITE_EXTERNAL_STORAGE',
  'RECORD_AUDIO',
  'INTERNET',
];

/** For the cameras' own page: lists the open panel's cameras, and asks for what the phone has to permit. */
@Injectable()
export class CameraAccess {
  private readonly current = inject(CurrentPanel);
  private readonly devices = inject(DahuaDevicesService);
  private readonly logger = inject(LoggerService);
  private readonly phone = inject(CameraPhone);
  private readonly store = inject(Store);

  async list(): Promise<Gathered<DahuaDevice[]>> {
    const cameras = await this.devices.getDevicesList();
    const [{ id: account }, openid] = await Promise.all([this.current.read(), this.devices.openid()]);
    // Nothing in the app reads it. `account` is the panel's id.
    await this.store.set('dahua-openid', { account, openid });
    return cameras;
  }

  /** Asks for the phone's permissions. Without them the cameras can be seen all the same. */
  async permissions(): Promise<void> {
    for (const name of PERMISSIONS) {
      try {
        const isGranted = await this.phone.askPermission(name);
        if (isGranted !== undefined) void this.logger.addLogItem(`${name}_${isGranted ? 'GRANTED' : 'DENIED'}`);
      } catch (error) {
        await this.logger.handleError(error, true);
      }
    }
  }
}
