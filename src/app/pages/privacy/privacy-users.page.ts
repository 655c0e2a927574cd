import { Component, inject, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { Modals, ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { FaceComponent } from '#ui/pictures/face.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { AjaxHubUser } from '#panel/hub/hub-records';
import { HubUserComponent } from '#panel/hub/hub-user.component';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { usersByRole } from '#panel/hub/users-by-role';
import { PhotoRightsPage } from './photo-rights.page.ts';

/** Everybody at the hub, with a star for those who decide about photos. Administrators open what each of them may do. */
@Component({
  selector: 'app-privacy-users',
  template: `
    <app-modal-frame [heading]="('USERS' | tp) + ' / ' + ('INSTALLERS' | tp)">
      <div class="page-body">
        <div class="note is-warning">
          <ion-icon name="star" aria-hidden="true" />
          <span
            ><small>{{ 'PRIVACY_BADGE_INFO' | tp }}</small></span
          >
        </div>
        <h2 class="caps">{{ 'ACTIVE_USERS' | tp }}</h2>
        <ion-card *appLoaded="users; let list">
          @for (user of list; track user.id) {
            <ion-item [button]="rights.isMaster()" [detail]="rights.isMaster()" (click)="userPrivacyDeviceSelect(user)">
              <app-face slot="start" [address]="user.imageUrls?.big">
                @if (user.permissions?.includes('PRIVACY_ACCESS_SETTINGS')) {
                  <ion-icon class="mark" name="star" color="warning" />
                }
              </app-face>
              <ion-label><app-hub-user namesInstallers [user]="user" /></ion-label>
            </ion-item>
          }
        </ion-card>
      </div>
    </app-modal-frame>
  `,
  imports: [FaceComponent, HubUserComponent, IonCard, IonIcon, IonItem, IonLabel, LoadedDirective, ModalFrameComponent, TranslatePipe],
})
export class PrivacyUsersPage implements OnInit {
  readonly own = ownModal();
  private readonly hub = inject(OpenHub);
  private readonly modals = inject(Modals);
  protected readonly rights = this.hub.rights;

  protected readonly users = loadOfHub(() => usersByRole(this.hub));

  ngOnInit(): void {
    void this.users.run();
  }

  protected async userPrivacyDeviceSelect(user: AjaxHubUser): Promise<void> {
    if (this.rights.isMaster()) await this.modals.open(PhotoRightsPage, { user }, { cssClass: 'almostFullSizeModal' });
  }
}
