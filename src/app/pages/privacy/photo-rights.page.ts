import { Component, computed, inject, input, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { valueOf } from '#core/reading/load';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { tail } from '#sdk/address';
import { ChoiceComponent } from '#ui/controls/choice.component';
import { SwitchComponent } from '#ui/controls/switch.component';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { hubPicture } from '#ui/pictures/device-pictures';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { AjaxHubUser, ListedDevices, type ListedDevice } from '#panel/hub/hub-records';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { allowsPhotos, photoRight, rightAt, takesPhotos, withRightAt, type PhotoRight } from './photo-privacy.ts';

/** With which cameras somebody may take photos, and when. */
@Component({
  selector: 'app-photo-rights',
  templateUrl: './photo-rights.page.html',
  imports: [ChoiceComponent, DevicePictureComponent, IonCard, IonIcon, IonItem, LoadedDirective, ModalFrameComponent, SwitchComponent, TranslatePipe],
})
export class PhotoRightsPage implements OnInit {
  readonly own = ownModal();
  private readonly hub = inject(OpenHub);
  private readonly tp = inject(TranslatePipe);

  readonly user = input.required<AjaxHubUser>();

  protected readonly hubReading = loadOfHub(() => this.hub.hub());
  protected readonly devices = loadOfHub(async () => (await this.hub.read(tail`devices`, ListedDevices)).map(devices => devices.filter(takesPhotos)));
  protected readonly person = loadOfHub(() => this.hub.read(tail`users/${this.user().id}`, AjaxHubUser));

  protected readonly isAllowed = computed(() => {
    const hub = valueOf(this.hubReading);
    return hub && allowsPhotos(hub);
  });
  protected readonly cameras = computed(() => {
    const user = valueOf(this.person);
    return user ? (valueOf(this.devices) ?? []).map(camera => this.rowOf(user, camera)) : [];
  });
  protected readonly conditions = computed(() => [
    { value: 'ALWAYS_AVAILABLE', text: this.tp.transform('ALWAYS') },
    { value: 'AVAILABLE_IF_DEVICE_ARMED', text: this.tp.transform('WHEN_DEVICE_ARMED') },
  ]);

  ngOnInit(): void {
    for (const load of [this.hubReading, this.devices, this.person]) void load.run();
  }

  private rowOf(user: AjaxHubUser, camera: ListedDevice) {
    return {
      camera,
      picture: hubPicture(camera.deviceType ?? '', camera.color),
      right: rightAt(user, camera),
      allow: (active: boolean) => this.setPhodRight(camera, { active }),
      restrict: (availabilityCondition: string) => this.setPhodRight(camera, { availabilityCondition }),
    };
  }

  private async setPhodRight(camera: ListedDevice, change: Partial<PhotoRight>): Promise<void> {
    const saved = await this.hub.change(photoRight(this.user().id, camera), right => ({ ...right, ...change }));
    this.person.update(user => withRightAt(user, saved));
  }
}
