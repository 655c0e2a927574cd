import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { hubPicture } from '#ui/pictures/device-pictures';
import type { ListedDevice } from '#panel/hub/hub-records';

/** A device of a hub that is taken into something with a tap on its plus. Where a second tap takes it out again, it has `picked`. */
@Component({
  selector: 'app-pick-device',
  template: `
    <ion-item>
      <app-device-picture slot="start" [address]="pictureOf(device())" />
      <ion-label>
        <h3>{{ device().deviceName }}</h3>
        @if (about()) {
          <p>{{ about() }}</p>
        }
      </ion-label>
      @if (work() === device().id) {
        <ion-spinner slot="end" name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" />
      } @else {
        <button
          type="button"
          slot="end"
          class="icon-button"
          [disabled]="!!work()"
          [attr.aria-label]="(label() | tp) + ': ' + device().deviceName"
          [attr.aria-pressed]="picked()"
          (click)="pick.emit()"
        >
          @if (picked()) {
            <ion-icon name="checkmark-circle-outline" color="success" aria-hidden="true" />
          } @else {
            <ion-icon name="add-circle-outline" color="secondary" aria-hidden="true" />
          }
        </button>
      }
    </ion-item>
  `,
  styles: `
    :host {
      display: contents;
    }
    :host(:last-child) ion-item {
      --inner-border-width: 0;
    }
  `,
  imports: [DevicePictureComponent, IonIcon, IonItem, IonLabel, IonSpinner, TranslatePipe],
})
export class PickDeviceComponent {
  readonly device = input.required<ListedDevice>();
  /** Where the device is now, like the name of its group. */
  readonly about = input<string>();
  /** What a tap does. */
  readonly label = input.required<TextKey>();
  readonly picked = input<boolean>();
  /** The id of the device that is being taken in or out. */
  readonly work = input<string>();
  readonly pick = output();

  protected pictureOf({ deviceType, color }: ListedDevice): string {
    return hubPicture(deviceType ?? '', color);
  }
}
