import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Modals } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { Renamed } from '#panel/rename.page';
import { ZwaveChoice } from '#panel/zwave/zwave-choice';
import { ZwaveDataService, type NodeId } from '#panel/zwave/zwave-data.service';
import type { ZwaveDeviceEntry } from '#panel/zwave/zwave-devices';
import { ZwaveHomeService } from '#panel/zwave/zwave-home';
import { ZwaveOrders } from '#panel/zwave/zwave-orders';
import { ZwaveTileComponent } from '#panel/zwave/zwave-tile.component';
import { FailedDevices } from './failed-devices.ts';

/** The devices behind a PowerManage panel's Z-Wave gateway: switches, locks, sensors. */
@Component({
  selector: 'app-zwave',
  templateUrl: './zwave.page.html',
  providers: [FailedDevices, ZwaveChoice, ZwaveHomeService, ZwaveOrders],
  imports: [IonButton, IonIcon, IonSpinner, LoadedDirective, PageFrameComponent, TranslatePipe, ZwaveTileComponent],
})
export class ZwavePage {
  private readonly choice = inject(ZwaveChoice);
  private readonly data = inject(ZwaveDataService);
  private readonly failed = inject(FailedDevices);
  private readonly modals = inject(Modals);
  private readonly orders = inject(ZwaveOrders);
  protected readonly zwave = inject(ZwaveHomeService);

  /** Undefined until it is known, and while there is no working gateway. */
  protected readonly devices = computed(() => {
    const state = this.zwave.home.state();
    return state.status === 'ready' && state.value.installation === 'installed' ? state.value.devices : undefined;
  });
  protected readonly hasRows = signal(false);
  /** The device whose menu is open. */
  protected readonly menu = signal<NodeId | undefined>(undefined);

  ionViewWillEnter(): void {
    void this.readLayout();
    void this.zwave.home.run();
  }

  protected readonly reload = () => this.zwave.home.run();

  private async readLayout(): Promise<void> {
    this.hasRows.set(await this.choice.hasRows());
  }

  protected toggle(device: ZwaveDeviceEntry): void {
    if (this.zwave.busy()) return;
    if (this.menu() !== undefined) this.menu.set(device.device_id);
    void this.zwave.toggle(device);
  }

  protected toggleMenu({ device_id }: ZwaveDeviceEntry): void {
    if (!this.zwave.busy()) this.menu.update(open => (open === device_id ? undefined : device_id));
  }

  protected async rename(device: ZwaveDeviceEntry): Promise<void> {
    if (this.zwave.busy()) return;
    const what: Renamed = {
      heading: 'UPDATE_DEVICE_NAME',
      label: 'NEW_NAME',
      name: device.name,
      isThere: async () => this.zwave.has(device),
      rename: async name => {
        if (name !== device.name) await this.data.updateDeviceName(await this.orders.panelId(), device.doc_id, name);
      },
      done: 'NAME_CHANGED',
      failed: 'SOMETHING_WRONG',
    };
    const { RenamePage } = await import('#panel/rename.page');
    await this.modals.open(RenamePage, { what }, { cssClass: 'mini-modal' });
  }

  protected async addOrRemoveDevice(type: 'add' | 'remove'): Promise<void> {
    const { AddRemovePage } = await import('./add-remove.page.ts');
    await this.modals.open(AddRemovePage, { type }, { cssClass: 'mini-modal' });
  }

  protected async openZwaveSettings(devices: ZwaveDeviceEntry[]): Promise<void> {
    const { ZwaveSettingsPage } = await import('./zwave-settings.page.ts');
    await this.modals.open(ZwaveSettingsPage, { devices }, { cssClass: 'mini-modal' });
    await this.readLayout();
  }

  protected async remove(device: ZwaveDeviceEntry): Promise<void> {
    if (!this.zwave.busy()) await this.failed.remove(device);
  }
}
