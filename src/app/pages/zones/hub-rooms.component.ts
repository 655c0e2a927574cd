import { Component, computed, inject, input, output, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { onceAnswered } from '#core/reading/answered';
import { hasFailed, valueOf } from '#core/reading/load';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { hubPicture } from '#ui/pictures/device-pictures';
import { BatteryComponent } from '#ui/states/battery.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { DeviceViews } from '#panel/devices/device-views';
import type { AjaxDevice, AjaxRoom, ListedDevice } from '#panel/hub/hub-records';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { isLostHub } from '#panel/lost-panel';
import { HubDeviceComponent } from './hub-device.component.ts';

/** A hub with its rooms and their devices, or with one of its rooms. */
@Component({
  selector: 'app-hub-rooms',
  templateUrl: './hub-rooms.component.html',
  styleUrl: './zones.css',
  imports: [BatteryComponent, DevicePictureComponent, HubDeviceComponent, IonCard, IonIcon, IonItem, IonSpinner, LoadedDirective, TranslatePipe],
})
export class HubRoomsComponent implements OnInit {
  private readonly openHub = inject(OpenHub);
  protected readonly views = inject(DeviceViews);
  protected readonly rights = this.openHub.rights;
  protected readonly tp = inject(TranslatePipe);

  /** When given, only this room is shown, and below it the devices that belong to none. */
  readonly room = input<AjaxRoom>();
  /** What was tapped. */
  readonly chosen = output<'hub' | 'room' | 'device'>();
  readonly switched = output();

  protected readonly devices = loadOfHub<AjaxDevice[]>(
    show => this.openHub.devices(({ roomId }) => !this.room() || !roomId || roomId === this.room()!.id, { show, rank: device => this.rankOf(device) }),
    'marks',
  );
  protected readonly rooms = loadOfHub(async () => (this.room() ? [this.room()!] : this.openHub.rooms()));
  protected readonly hubReading = loadOfHub(() => this.openHub.hub());

  protected readonly hub = computed(() => valueOf(this.hubReading));
  protected readonly areTogether = onceAnswered(() => [this.devices, this.hubReading]);
  /** False: the hub's state is old, and it may be armed by now. */
  protected readonly isHubKnown = computed(() => !hasFailed(this.hubReading.state()) && !isLostHub(this.hub()));

  protected readonly pictureOf = hubPicture;

  ngOnInit(): void {
    void this.reload();
  }

  async reload(): Promise<void> {
    await Promise.all([this.devices.run(), this.rooms.run(), this.hubReading.run()]);
  }

  /** The rooms with their devices, then those without a room. */
  protected boxesOf(devices: readonly AjaxDevice[]): Box[] {
    const arePresent = !hasFailed(this.devices.state());
    const boxes = valueOf(this.rooms)?.map(({ id, roomName }): Box => {
      const inside = devices.filter(({ roomId }) => roomId === id);
      return { id, name: roomName, devices: inside.filter(isShown), isEmpty: !inside.length && arePresent };
    });
    const elsewhere = devices.filter(device => isShown(device) && !boxes?.some(({ id }) => id === device.roomId));
    return [...(boxes ?? []), ...(elsewhere.length ? [{ id: '', name: '', devices: elsewhere, isEmpty: false }] : [])];
  }

  /** The device's place on the page: rooms come sorted by name, then what belongs to none. */
  private rankOf({ roomId }: ListedDevice): number {
    const rooms = valueOf(this.rooms) ?? [];
    const place = rooms.findIndex(({ id }) => id === roomId);
    return place < 0 ? rooms.length : place;
  }

  protected async show(device: AjaxDevice): Promise<void> {
    if (this.room()) this.chosen.emit('device');
    else await this.views.show(device, this.devices, this.rooms);
  }

  protected async addDevice(): Promise<void> {
    await this.views.add(this.devices, this.rooms);
  }

  protected replace(fresh: AjaxDevice): void {
    this.devices.update(devices => devices.map(device => (device.id === fresh.id ? fresh : device)));
  }

  protected remove({ id }: AjaxDevice): void {
    this.devices.update(devices => devices.filter(device => device.id !== id));
    this.reloadDevices();
  }

  protected reloadDevices(): void {
    void this.devices.run();
  }
}

interface Box {
  id: string;
  name: string;
  devices: AjaxDevice[];
  /** Surely no device belongs to the room, not even a keypad, which isn't shown here. */
  isEmpty: boolean;
}

/** Keypads have a page of their own. */
const isShown = ({ deviceType }: AjaxDevice) => !deviceType.toLowerCase().includes('keypad');
