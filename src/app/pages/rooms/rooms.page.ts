import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject } from '@angular/core';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { valueOf } from '#core/reading/load';
import { Modals } from '#core/screen/modals';
import { degrees } from '#core/texts/quantity';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { tail } from '#sdk/address';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { PhotoComponent } from '#ui/pictures/photo.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { AjaxRooms, type AjaxDevice, type AjaxRoom } from '#panel/hub/hub-records';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { whileDisarmed } from '#panel/hub/while-disarmed';
import { LostPanelComponent } from '#panel/lost-panel.component';
import { RoomAddPage } from './room-add.page.ts';
import { climatesOf } from './room-climate.ts';

/** The rooms of a hub, how warm they are, and the way to change them. */
@Component({
  selector: 'app-rooms',
  templateUrl: './rooms.page.html',
  imports: [IonButton, IonIcon, LoadedDirective, LostPanelComponent, NgTemplateOutlet, PageFrameComponent, PhotoComponent, TranslatePipe],
})
export class RoomsPage implements ViewWillEnter {
  private readonly hub = inject(OpenHub);
  private readonly modals = inject(Modals);
  private readonly whileDisarmed = whileDisarmed();
  protected readonly degrees = degrees;
  protected readonly rights = this.hub.rights;

  protected readonly rooms = loadOfHub(() => this.hub.withRights(this.hub.read(tail`rooms`, AjaxRooms)));
  protected readonly devices = loadOfHub<AjaxDevice[]>(show => this.hub.devices(undefined, { show }));
  protected readonly hubReading = loadOfHub(() => this.hub.hub());

  protected readonly climates = computed(() => climatesOf(valueOf(this.devices) ?? []));

  ionViewWillEnter(): void {
    void this.reload();
  }

  protected readonly reload = () => Promise.all([this.rooms.run(), this.devices.run(), this.hubReading.run()]);

  /** Changes a room. Without one: makes a new one. */
  protected async presentAddRoomModal(room?: AjaxRoom): Promise<void> {
    if (await this.whileDisarmed(() => this.modals.open(RoomAddPage, { roomOrGroup: room }, { cssClass: 'mini-modal' }))) await this.reload();
  }
}
