import { inject, signal, type Signal } from '@angular/core';
import { load, type Gathered, type Load } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import { cameraOrders } from '#panel/dahua/camera-orders';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import type { DahuaSDKService } from '#panel/dahua/dahua-sdk.service';

type Ask<Reply> = (sdk: DahuaSDKService, deviceId: string) => Promise<Reply>;

/** For the screens on which people set up a camera. What the platform refuses, a reading included, it gives its reason for. */
export function cameraSetting(device: Signal<DahuaDevice>) {
  const logger = inject(LoggerService);
  const order = cameraOrders();
  const tp = inject(TranslatePipe);

  const failed = signal<TextKey | undefined>(undefined);
  const isRead = signal(false);

  const ask = <Reply>(send: Ask<Reply>): Promise<Reply> => order(sdk => send(sdk, device().deviceId));
  return {
    ask,
    /** Why it couldn't be read; undefined: there was no answer. */
    failed: failed.asReadonly(),
    /** The latest reading brought an answer. It may be old by now: people take their time to change it. */
    isRead: isRead.asReadonly(),
    /** It isn't renewed by itself: people may be changing it. */
    read: <Reply>(send: Ask<Reply | Gathered<Reply>>): Load<Reply> =>
      load(
        async () => {
          isRead.set(false);
          try {
            const reply = await ask(send);
            isRead.set(true);
            return reply;
          } catch (error) {
            const code = (error as { code?: unknown } | undefined)?.code;
            failed.set(code === 'DV1007' ? 'DAHUA_DEVICE_OFFLINE' : code ? 'SOMETHING_WRONG' : undefined);
            throw error;
          }
        },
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
