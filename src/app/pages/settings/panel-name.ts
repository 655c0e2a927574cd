import { Injectable, inject } from '@angular/core';
import { AccountService } from '#core/accounts/account.service';
import { InvitationService, isMember } from '#core/homes/invitation.service';
import { Modals } from '#core/screen/modals';
import { CurrentPanel } from '#panel/current-panel';
import type { Renamed } from '#panel/rename.page';

/** Gives the open panel another name: at its vendor, and in the user's own entry in the back office. */
@Injectable()
export class PanelName {
  private readonly account = inject(AccountService);
  private readonly current = inject(CurrentPanel);
  private readonly modals = inject(Modals);
  private readonly office = inject(InvitationService);

  /** Answers with the new name; undefined when people gave up. After a failure in the back office the vendor has the new name all the same. */
  async change(vendor: Pick<Renamed, 'name' | 'needsCode' | 'isRightCode' | 'rename'>): Promise<string | undefined> {
    let taken: string | undefined;
    const rename: Renamed['rename'] = async (name, personalCode) => {
      // The back office may have failed alone: then only that is tried again.
      if (taken !== name) await vendor.rename(name, personalCode);
      taken = name;
      this.current.name.set(name);
      await this.renameInOffice(name);
    };
    const what: Renamed = { ...vendor, rename, heading: 'EDIT_PANEL', label: 'PANEL_NAME', done: 'CONFIG_CHANGED' };
    const { RenamePage } = await import('#panel/rename.page');
    return this.modals.open(RenamePage, { what }, { cssClass: 'modal-50' });
  }

  /** The back office doesn't know every panel, nor everybody who uses one. */
  private async renameInOffice(panelName: string): Promise<void> {
    const [id, user] = await Promise.all([this.current.id(), this.account.current()]);
    const email = user?.email ?? '';
    const system = await this.office.findSystem(id);
    if (!system) return;
    await this.office.changeSystem(system.id, ({ users = [] }) =>
      users.some(entry => isMember(entry, { email }))
        ? { users: users.map(entry => (isMember(entry, { email }) ? { ...entry, panelName } : entry)) }
        : undefined,
    );
  }
}
