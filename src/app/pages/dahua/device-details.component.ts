/*
 * Shows a camera, or one of its channels, and carries out what can be done with it. The chosen
 * view is kept up to date from the list of cameras, and name, channel, screens and facts are
 * derived from it. Motion detection and batteries are read separately when the details open.
 * Renaming, restarting and deleting go through carryOut(), which closes the modal with a request
 * to reload, or after a failure leaves it open and marks the outcome as doubtful. The motion
 * switch stays outside that path and changes just its own state.
 */
import { Component, DestroyRef, computed, inject, input, linkedSignal, signal, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { latestOf, load, type Shown } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { Modals, ownModal } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { SwitchComponent } from '#ui/controls/switch.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { batteriesOf, batteryLook, type DahuaBatteryEntry } from '#panel/dahua/camera-battery.component';
import { channelNameOf, hasBattery, hasSeveral, type DahuaDevice } from '#panel/dahua/camera-records';
import type { CameraView, ChannelView } from '#panel/dahua/camera-views';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { cameraOrders } from './camera-orders.ts';
import { ALARMS, DEVICE_SCREENS, type DeviceScreen } from './device-screens.ts';
import { cameraSetting } from './settings/camera-setting.ts';

/**
 * From a battery's colour to the class of its icon; medium gets none.
 */
const STATES = { danger: 'is-armed', warning: 'is-warning', success: 'is-disarmed', medium: '' } as const;

/** A camera, or one channel of several: its name, motion detection, and the ways to all else. Answers whether the list may have changed. */
@Component({
  selector: 'app-device-details',
  templateUrl: './device-details.component.html',
  imports: [IonButton, IonCard, IonIcon, IonItem, IonLabel, LoadedDirective, ModalFrameComponent, SwitchComponent, TranslatePipe],
})
export class DeviceDetailsComponent implements OnInit {
  readonly own = ownModal<{ reload: boolean }>();
  private readonly destroyRef = inject(DestroyRef);
  private readonly devices = inject(DahuaDevicesService);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  /**
   * Sends renaming and deleting. What the camera itself has to do goes through the setting below.
   */
  private readonly order = cameraOrders();
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  readonly cameras = input.required<Shown<readonly CameraView[]>>();
  readonly chosen = input.required<CameraView>();
  /** Missing for the camera itself. */
  readonly chosenChannel = input<ChannelView>();

  /** The camera as the latest reading tells it. */
  protected readonly view = latestOf(this.cameras, this.chosen);
  /** For what the camera itself has to do: it is woken for that when it sleeps. */
  private readonly setting = cameraSetting(computed(() => this.view().camera));
  /**
   * Looked up by id in the latest view, so that a changed name comes through. If that channel is
   * no longer listed, the one first chosen is kept.
   */
  protected readonly channel = computed(() => {
    const chosen = this.chosenChannel();
    return chosen && (this.view().channels.find(({ channel }) => channel.channelId === chosen.channel.channelId) ?? chosen);
  });

  protected readonly ALARMS = ALARMS;
  private readonly about = computed(() => {
    const { deviceId, deviceModel } = this.view().camera;
    return { deviceId, deviceModel };
  });
  /** The channel that motion, alarms and recordings are about. */
  private readonly only = computed(() => this.channel() ?? (this.view().channels.length === 1 ? this.view().channels[0] : undefined));
  /**
   * Undefined for a camera opened as a whole unless it has exactly one channel. Motion isn't read
   * then, and screens for a channel aren't offered.
   */
  protected readonly channelId = computed(() => this.only()?.channel.channelId);
  protected readonly hasAlarms = computed(() => !!this.only()?.hasAlarms);
  /** Not one channel of several: what concerns the whole camera can be done here. */
  protected readonly isWhole = computed(() => !this.channel() || !hasSeveral(this.view().camera));
  /**
   * Writable, so that a new name can show at once, yet computed afresh when the channel or the
   * view changes.
   */
  protected readonly deviceName = linkedSignal(() => {
    const [channel, { camera }] = [this.channel(), this.view()];
    return channel ? channelNameOf(camera, channel.channel) : camera.name;
  });

  protected readonly screens = computed(() => {
    // For a camera with two channels, opened as a whole, "any" and "camera" pass and "channel"
    // doesn't. For one of its channels it is "any" and "channel".
    const isOffered = ({ of }: DeviceScreen) => ({ any: true, camera: this.isWhole(), channel: !!this.channelId() })[of];
    // Groups with nothing left are dropped, so that no empty one is passed to the template.
    return DEVICE_SCREENS.map(group => group.filter(isOffered)).filter(({ length }) => length);
  });
  protected readonly facts = computed(() => {
    const { deviceModel, deviceId, version } = this.view().camera;
    const facts: { text: TextKey; value: string }[] = [
      { text: 'DAHUA_DEVICE_MODEL', value: deviceModel },
      { text: 'DAHUA_DEVICE_SN', value: deviceId },
      { text: 'DAHUA_DEVICE_VERSION', value: version },
    ];
    // A fact without a value gets no row.
    return facts.filter(({ value }) => value);
  });

  /**
   * A missing status counts as off; 1 and "1" both count as on. Needs a channel id, which
   * ngOnInit() checks before the first run.
   */
  protected readonly motion = load(async () => {
    const { alarmStatus } = await this.devices.ask(sdk => sdk.bindDeviceChannelInfo(this.about().deviceId, this.channelId()!));
    return { isOn: !!Number(alarmStatus ?? 0) };
  });
  protected readonly batteries = signal<readonly DahuaBatteryEntry[]>([]);
  protected readonly work = this.own.finishes(oneAtATime<'change'>());
  /** A failed command may have been carried out all the same, so the list must be read anew. */
  private isDoubtful = false;

  ngOnInit(): void {
    // A plain dismissal would not tell the list to reload. After a doubtful command it is
    // therefore refused, and the modal is closed with that answer instead.
    this.own.guard(async () => {
      if (this.isDoubtful) void this.own.close({ reload: true });
      return !this.isDoubtful;
    });
    if (this.channelId()) void this.motion.run();
    if (hasBattery(this.view().camera)) void this.readBatteries();
  }

  private async readBatteries(): Promise<void> {
    // A failure is just logged: the batteries stay empty, and the rest of the details can still be
    // used.
    try {
      this.batteries.set(batteriesOf(await this.devices.ask(sdk => sdk.getDevicePowerInfo(this.about().deviceId))));
    } catch (error) {
      void this.logger.handleError(error);
    }
  }

  protected lookOf(battery: DahuaBatteryEntry) {
    const { icon, color } = batteryLook(battery);
    return { icon, state: STATES[color] };
  }

  protected typeOf({ type }: DahuaBatteryEntry): string {
    // A missing or empty type falls back to BATTERY; upper case gives the form in which the word
    // is looked up.
    return this.tp.word((type || 'BATTERY').toUpperCase());
  }

  protected async open(screen: DeviceScreen): Promise<void> {
    const { camera: device } = this.view();
    // Only screens for a channel take a channel id. The "!" holds because the list offers them
    // just when there is one.
    if (screen.of === 'channel') await screen.open(this.modals, { device, channelId: this.channelId()! });
    else await screen.open(this.modals, { device });
  }

  /**
   * An arrow property, so it keeps "this" when passed on as a value. Errors aren't caught here:
   * the caller has to learn of a refusal to put the switch back.
   */
  protected readonly modifyDeviceAlarmStatus = async (isOn: boolean): Promise<void> => {
    // Read before the wait, so the order and the log entry name the same channel.
    const channelId = this.channelId()!;
    await this.setting.ask((sdk, deviceId) => sdk.modifyDeviceAlarmStatus(deviceId, channelId, isOn));
    // Comes after the answer, so a refused change leaves the known state as it was.
    this.motion.update(() => ({ isOn }));
    void this.logger.addLogItem('DAHUA_DEVICE_SETMOTION', { ...this.about(), channelId, motionDetection: isOn });
    this.logger.say('DAHUA_SAVE_SUCCESS');
  };

  protected async modifyDeviceName(): Promise<void> {
    const text = this.tp.transform('DAHUA_DEVICE_NAME');
    const typed = await this.overlays.presentInputs(text, { name: { text, value: this.deviceName() } });
    const name = typed?.name.trim();
    // Nothing is sent when the dialog was cancelled or the name is blank or unchanged. " Pond "
    // becomes "Pond" before it is compared.
    if (!name || name === this.deviceName()) return;
    // Taken from the chosen channel and not from the sole one: a camera with one channel, opened
    // as a whole, sends null and is renamed itself.
    const channelId = this.channel()?.channel.channelId ?? null;
    await this.carryOut(
      () =>
        carryOutOnce()(
          () => this.order(sdk => sdk.modifyDeviceName(this.about().deviceId, channelId, name)),
          async () => {
            // Checks whether the platform already has the new name. With a null id no channel is
            // found, so the camera's own name is compared; a camera that is no longer listed
            // counts as not renamed.
            const camera = await this.find();
            const channel = camera?.channels.find(channel => channel.channelId === channelId);
            return !!camera && (channel ? channelNameOf(camera, channel) : camera.name) === name;
          },
        ),
      () => {
        void this.logger.addLogItem('DAHUA_DEVICE_MODIFY_NAME', { ...this.about(), channelId, name });
        this.logger.say('DAHUA_SAVE_SUCCESS');
        this.deviceName.set(name);
      },
    );
  }

  protected async restartDevice(): Promise<void> {
    if (!(await this.logger.presentConfirmALert(this.tp.transform('DAHUA_DEVICE_RESTART_CONFIRM')))) return;
    // Logged before the order, unlike renaming and deleting, so an attempt that fails is on record
    // too.
    void this.logger.addLogItem('DAHUA_DEVICE_RESTART', this.about());
    // Held for both callbacks, so the restart is announced for the same camera that was ordered to
    // restart.
    const { deviceId } = this.about();
    await this.carryOut(
      () => this.setting.ask(sdk => sdk.restartDevice(deviceId)),
      () => this.devices.restarts.next(deviceId),
    );
  }

  protected async unbindDevice(): Promise<void> {
    if (!(await this.overlays.presentDelete(this.view().camera.name, { header: 'DAHUA_DEVICE_DELETE_CONFIRM' }))) return;
    // The second callback takes a camera missing from the list as deleted. That rests on find()
    // throwing when the list is incomplete.
    await this.carryOut(
      () =>
        carryOutOnce()(
          () => this.order(sdk => sdk.unbindDevice(this.about().deviceId)),
          async () => !(await this.find()),
        ),
      () => {
        void this.logger.addLogItem('DAHUA_DEVICE_DELETE', this.about());
        this.logger.say('DAHUA_DELETE_SUCCESS');
      },
    );
  }

  /** The camera as the platform has it now. */
  private async find(): Promise<DahuaDevice | undefined> {
    // The list can come back in part, with a failure beside it. Undefined is therefore returned
    // just when no failure was reported and the camera isn't there.
    const { found, failure } = await this.devices.getDevicesList();
    const camera = found.find(({ deviceId }) => deviceId === this.about().deviceId);
    if (!camera && failure) throw failure; // it may be among those that weren't listed
    return camera;
  }

  /** Carries out what changes the list of cameras, and then closes the details. */
  private carryOut(order: () => Promise<unknown>, tell?: () => void): Promise<void> {
    // The three commands share one key, so they are handled as the same kind of work and not as
    // independent ones.
    return this.work.run('change', async () => {
      await this.overlays.presentLoading(undefined, true);
      try {
        await order();
      } catch (error) {
        // Read by the guard set up in ngOnInit(), which then answers with a reload when people
        // close the details.
        this.isDoubtful = true;
        this.logger.tell(error);
        // If the view went away during the order, nobody is left to close it and set off the
        // guard, so the reload is asked for here.
        if (this.destroyRef.destroyed) await this.own.close({ reload: true });
        // Skips the success message and the closing, so the details stay open after an error; the
        // loading sign is still taken away by the finally block.
        return;
      } finally {
        await this.overlays.dismissLoading();
      }
      // Runs before the modal closes, and just after success: it logs, says so, or announces the
      // restart.
      tell?.();
      await this.own.close({ reload: true });
    });
  }
}
