import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { VendorSignIn } from '#core/accounts/vendor-sign-in.service';
import type { AccountRecord } from '#core/records/records';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { JoinDialogs } from './join-dialogs.ts';
import type { Invited, Prepared, VendorJoining } from './vendor-joining.ts';

/** Asks for the hub's name, in a window that also brings the hub into the user's account. */
@Injectable()
export class HubJoining implements VendorJoining {
  private readonly dialogs = inject(JoinDialogs);
  private readonly modals = inject(VendorModals);
  private readonly signIns = inject(VendorSignIn);
  private readonly store = inject(Store);

  async prepare({ system, user }: Invited): Promise<Prepared | undefined> {
    const token = await this.signIn(user);
    const ajaxUID = (await this.store.get('ajaxUID')) ?? '';
    const panelName = token && (await this.dialogs.hubName(system, user, token, ajaxUID));
    return panelName ? { panelName, link: async () => ({ fields: { ajaxUID } }) } : undefined;
  }

  private async signIn(user: AccountRecord): Promise<string | undefined> {
    const stored = await this.store.get('ajaxToken');
    return stored ?? this.dialogs.tokenOf(await this.signIns.hub(user), async () => (await this.modals.openAjaxAuth(user))?.aToken);
  }
}
