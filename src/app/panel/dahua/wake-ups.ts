import { pause } from '#platform/pause';
import type { DahuaDevicesService } from './dahua-devices.service.ts';

const TRIES = 5;
/** Milliseconds between two tries, and after the last one until it has failed. */
const [BETWEEN_TRIES, AFTER_LAST_TRY] = [5000, 30_000];

/**
 * Wakes cameras up, which costs them much of their battery. So one that goes on sleeping gets five tries, and then one each time
 * that people ask for it.
 */
export class WakeUps {
  private readonly devices: Pick<DahuaDevicesService, 'ask'>;
  private readonly tries = new Map<string, number>();

  constructor(devices: Pick<DahuaDevicesService, 'ask'>) {
    this.devices = devices;
  }

  /** All cameras get all their tries again. */
  forget(): void {
    this.tries.clear();
  }

  /** Wakes a camera, and answers whether it is awake. `isOver`: nobody wants to know any more. */
  async wake(deviceId: string, isOver: () => boolean): Promise<boolean> {
    for (let last = Infinity, waited = 0; !isOver(); waited += BETWEEN_TRIES) {
      const tries = this.tries.get(deviceId) ?? 0;
      if (!waited || tries < TRIES) {
        this.tries.set(deviceId, tries + 1);
        await this.devices.ask(sdk => sdk.wakeUpDevice(deviceId));
        last = waited;
      }
      const { onLine } = await this.devices.ask(sdk => sdk.deviceOnline(deviceId));
      if (String(onLine) === '1') {
        this.tries.delete(deviceId);
        return true;
      }
      if (waited - last >= AFTER_LAST_TRY) return false;
      await pause(BETWEEN_TRIES);
    }
    return false;
  }
}
