import { Component, booleanAttribute, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import type { AjaxHubUser } from './hub-records.ts';

/** The name of somebody at a hub, with the role there. Administrators are called the same in all languages. */
@Component({
  selector: 'app-hub-user',
  template: `
    <h3>
      {{ user().firstName || user().id }}
      @if (user().hubBindingRole === 'MASTER') {
        <ion-badge color="light">Admin</ion-badge>
      } @else if (role(); as role) {
        <ion-badge color="light">{{ role | tp }}</ion-badge>
      }
    </h3>
  `,
  imports: [IonBadge, TranslatePipe],
})
export class HubUserComponent {
  readonly user = input.required<AjaxHubUser>();
  /** Marks installers, too: where it matters who somebody is, not only what they may do. */
  readonly namesInstallers = input(false, { transform: booleanAttribute });
  protected readonly role = computed((): TextKey | undefined => {
    const role = this.user().hubBindingRole;
    return role === 'USER' ? 'USER' : role === 'PRO' && this.namesInstallers() ? 'PRO' : undefined;
  });
}
