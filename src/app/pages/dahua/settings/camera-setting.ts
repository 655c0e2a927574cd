import { inject, type Signal } from '@angular/core';
import { load, type Load } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { TranslatePipe } from '#core/translate.pipe';
import { cameraOrders } from '#panel/dahua/camera-orders';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import type { DahuaSDKService } from '#panel/dahua/dahua-sdk.service';

type Ask<Reply> = (sdk: DahuaSDKService, deviceId: string) => Promise<Reply>;

/** For the screens on which people set up a camera. What the platform refuses, a reading included, it gives its reason for. */
export function cameraSetting(device: Signal<DahuaDevice>) {
  const logger = inject(LoggerService);
  const order = cameraOrders();
  const tp = inject(TranslatePipe);

  const ask = <Reply>(send: Ask<Reply>): Promise<Reply> => order(sdk => send(sdk, device().deviceId));
  return {
    ask,
    /** It isn't renewed by itself: people may be changing it. */
    read: <Reply>(send: Ask<Reply>): Load<Reply> =>
      load(
        () => ask(send),
        error => void logger.handleError(error),
        { renews: () => false },
      ),
    log(title: string, more: object = {}): void {
      const { deviceId, deviceModel } = device();
      void logger.addLogItem(title, { deviceId, deviceModel, ...more });
    },
    saved: (): void => logger.showToast(tp.transform('DAHUA_SAVE_SUCCESS')),
  };
}
