import { Component, inject, input, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { part } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { SwitchComponent } from '#ui/controls/switch.component';
import { FaceComponent } from '#ui/pictures/face.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { userRecord } from '#panel/hub/hub-changes';
import type { AjaxGroup } from '#panel/hub/hub-records';
import { HubUserComponent } from '#panel/hub/hub-user.component';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { usersByRole } from '#panel/hub/users-by-role';
import { mayOperate, withGroupRight } from './group-rights.ts';

/** Who may arm and disarm a group. */
@Component({
  selector: 'app-group-users',
  template: `
    <ng-container *appLoaded="rows; let rows">
      <h2 class="caps">{{ 'USER_PERMISSION_FOR_GROUP' | tp }}</h2>
      <ion-card>
        @for (row of rows; track row.user.id) {
          <ion-item>
            <app-face slot="start" [address]="row.user.imageUrls?.big" />
            <app-switch [value]="row.mayOperate" [command]="row.change"><app-hub-user [user]="row.user" /></app-switch>
          </ion-item>
        }
      </ion-card>
    </ng-container>
  `,
  imports: [FaceComponent, HubUserComponent, IonCard, IonItem, LoadedDirective, SwitchComponent, TranslatePipe],
})
export class GroupUsersComponent implements OnInit {
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);

  readonly group = input.required<AjaxGroup>();

  private readonly users = loadOfHub(() => usersByRole(this.hub));
  protected readonly rows = part(this.users, users =>
    users.map(user => ({
      user,
      mayOperate: mayOperate(user, this.group().id),
      change: (isGiven: boolean) => this.setUserForGroup(user.id, isGiven),
    })),
  );

  ngOnInit(): void {
    void this.users.run();
  }

  private async setUserForGroup(id: string, isGiven: boolean): Promise<void> {
    const saved = await this.hub.change(userRecord(id), user => withGroupRight(user, this.group().id, isGiven));
    this.users.update(users => users.map(user => (user.id === id ? saved : user)));
    this.logger.say('UPDATED_SUCC');
  }
}
