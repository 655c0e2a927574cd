import { Component, input, signal } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import type { AjaxGroup } from '#panel/hub/hub-records';
import { GroupDevicesComponent } from './group-devices.component.ts';
import { GroupUsersComponent } from './group-users.component.ts';

/** What belongs to a group, and who may arm it. */
@Component({
  selector: 'app-group-settings',
  template: `
    <app-modal-frame [heading]="group().groupName">
      <app-group-devices class="page-body" [hidden]="part() !== 'devices'" [group]="group()" />
      <app-group-users class="page-body" [hidden]="part() !== 'users'" [group]="group()" />
      <ion-footer class="ion-no-border">
        <div class="sections">
          <ion-segment [value]="part()" (ionChange)="part.set($event.detail.value === 'users' ? 'users' : 'devices')">
            <ion-segment-button value="devices">
              <ion-icon name="hardware-chip" aria-hidden="true" /><ion-label>{{ 'DEVICES' | tp }}</ion-label>
            </ion-segment-button>
            <ion-segment-button value="users">
              <ion-icon name="people" aria-hidden="true" /><ion-label>{{ 'USERS' | tp }}</ion-label>
            </ion-segment-button>
          </ion-segment>
        </div>
      </ion-footer>
    </app-modal-frame>
  `,
  imports: [GroupDevicesComponent, GroupUsersComponent, IonFooter, IonIcon, IonLabel, IonSegment, IonSegmentButton, ModalFrameComponent, TranslatePipe],
})
export class GroupSettingsPage {
  readonly own = ownModal();
  readonly group = input.required<AjaxGroup>();
  protected readonly part = signal<'devices' | 'users'>('devices');
}
