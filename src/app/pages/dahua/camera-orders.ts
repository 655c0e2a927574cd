import { inject } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import type { DahuaSDKService } from '#panel/dahua/dahua-sdk.service';

/**
 * For what people order of a camera: `await this.order(sdk => sdk.restartDevice(deviceId))`. When the platform refuses, people read
 * its reason. Whoever catches the failure passes it to `logger.tell`.
 */
export function cameraOrders() {
  const devices = inject(DahuaDevicesService);
  const logger = inject(LoggerService);
  return async <Reply>(send: (sdk: DahuaSDKService) => Promise<Reply>): Promise<Reply> => {
    try {
      return await devices.ask(send);
    } catch (error) {
      await tellRefusal(logger, error);
      throw error;
    }
  };
}

/** Shows the platform's reason. A lost connection has none, and stays untold here. */
export async function tellRefusal(logger: LoggerService, error: unknown): Promise<void> {
  if (!(error as { code?: unknown } | undefined)?.code) return;
  await logger.handleError(error, true);
  logger.markTold(error);
}
