import { DestroyRef, Injectable, Injector, computed, inject } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { Subject, filter, firstValueFrom, map, takeUntil, timer } from 'rxjs';
import { within } from '#core/changing/within';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';
import type { Message } from '#core/texts/markup';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { ZwaveDataService } from '#panel/zwave/zwave-data.service';
import { nameOf, type ZwaveDeviceEntry } from '#panel/zwave/zwave-devices';
import { ZwaveHomeService } from '#panel/zwave/zwave-home';
import { ZwaveOrders } from '#panel/zwave/zwave-orders';

/** Milliseconds that the gateway gets to find out whether the device still answers. */
const PATIENCE = 60_000;

/** The gateway gives up only a device that no longer answers. So people switch it off first, and are asked about that when it did answer. */
const ADVICE: Record<string, [first: TextKey, question: TextKey]> = {
  SWITCH_BINARY: ['UNPLUG_DEVICE', 'UNPLUG_QUESTION'],
  DOOR_LOCK: ['RESET_DOORLOCK_SETTINGS', 'RESET_DL_QUESTION'],
};

/** Why it failed, and for how long people read that. */
type Failure = [Exclude<Message, string>, duration: number];

/** Takes devices off the gateway that are broken or gone, and so can't be removed in the usual way. */
@Injectable()
export class FailedDevices {
  private readonly data = inject(ZwaveDataService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly home = inject(ZwaveHomeService);
  private readonly injector = inject(Injector);
  private readonly logger = inject(LoggerService);
  private readonly orders = inject(ZwaveOrders);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  /**
   * Asks again and again, until the device has gone from the gateway or people give up. They needn't wait for the gateway: who leaves
   * the waiting window only reads how it ended.
   */
  async remove(device: ZwaveDeviceEntry): Promise<void> {
    const end = new Subject<void>();
    const isThere = toObservable(
      computed(() => this.home.has(device)),
      { injector: this.injector },
    );
    const gone = new Promise<'success'>(resolve => isThere.pipe(takeUntil(end)).subscribe(isThere => isThere || resolve('success')));
    void gone.then(() => this.overlays.endQuestions());
    let [isDone, isLeft] = [false, false];
    const tell = ([parts, duration]: Failure) => this.logger.showToast(isLeft ? [{ text: `${nameOf(device)}: ` }, ...parts] : parts, duration);
    while (!isDone && !isLeft && this.home.has(device) && !this.destroyRef.destroyed && (await this.ask(device))) {
      await this.overlays.presentLoading(this.tp.transform('PLEASE_WAIT'), true);
      const failure = await this.carryOut(device, gone);
      isLeft = !(await this.overlays.dismissLoading());
      isDone = !failure;
      if (failure) tell(failure);
    }
    end.next();
    if (isDone || !this.home.has(device)) tell([[{ text: this.tp.transform('DEVICE_REMOVED') }], 3000]);
  }

  private ask(device: ZwaveDeviceEntry): Promise<boolean> {
    const [first] = ADVICE[device.type ?? ''] ?? [];
    const message = [
      { text: `${this.tp.transform('SELECTED_DEVICE')}:`, break: true },
      { text: nameOf(device), bold: true, break: true },
      { text: this.tp.transform('REMOVE_FAILED_DEVICE_INFO') },
    ];
    return this.overlays.presentDelete(message, { header: 'REMOVE_FAILED_DEVICE', yes: 'DELETE', ...(first && { subHeader: first }) });
  }

  /** Undefined when the device is removed. The backend's mirror may tell that before the gateway's answer comes, or instead of it. */
  private async carryOut(device: ZwaveDeviceEntry, gone: Promise<'success'>): Promise<Failure | undefined> {
    const wrong = this.tp.transform('SOMETHING_WRONG');
    try {
      const status = await within(PATIENCE, Promise.race([this.order(device), gone]));
      if (status === 'success') return undefined;
      return status === 'refused' ? [[{ text: wrong }], 2000] : this.refusal(device);
    } catch (error) {
      void this.logger.handleError(error);
      const isLate = (error as Error).message === 'No answer in time';
      return [[{ text: `${wrong}${isLate ? `. ${this.tp.transform('PROCESS_ABORTED')}` : ''}` }], 3000];
    }
  }

  private async order({ device_id }: ZwaveDeviceEntry): Promise<string | undefined> {
    const { isTaken, id } = await this.orders.removeFailed(device_id);
    if (!isTaken || !id) return 'refused';
    const event = this.data.getEventBySystemAndId(await this.orders.panelId(), id).pipe(
      map(({ records }) => records[0]),
      filter(event => !!event),
      takeUntil(timer(PATIENCE)),
    );
    return (await firstValueFrom(event)).data.status;
  }

  private refusal({ type }: ZwaveDeviceEntry): Failure {
    const [, question] = ADVICE[type ?? ''] ?? [];
    const failed = { text: `${this.tp.transform('REMOVE_DEVICE_FAILED')}.`, break: !!question };
    return [[failed, ...(question ? [{ text: this.tp.transform(question) }] : [])], 6000];
  }
}
