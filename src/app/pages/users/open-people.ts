import { Injectable, Injector, inject, signal, type Provider } from '@angular/core';
import { CurrentPanel } from '#panel/current-panel';
import { CrowPeople } from './crow-people.ts';
import { CrowUsers } from './crow-users.ts';
import { HubBinding } from './hub-binding.ts';
import { HubPeople } from './hub-people.ts';
import { Membership } from './membership.ts';
import type { PanelPeople } from './people.ts';
import { TycoPeople } from './tyco-people.ts';

const VENDORS = { crow: CrowPeople, tyco: TycoPeople, ajax: HubPeople };

/** The people of the open panel, as its vendor knows them. Which vendor that is turns out when the page is entered. */
@Injectable()
export class OpenPeople {
  private readonly current = inject(CurrentPanel);
  private readonly injector = inject(Injector);

  readonly people = signal<PanelPeople | undefined>(undefined);

  readonly reload = async (): Promise<void> => {
    const { type } = await this.current.read();
    if (!this.people()) this.people.set(this.injector.get<PanelPeople>(VENDORS[type]));
    await this.people()!.reload();
  };
}

/** For each page that shows them. */
export const PEOPLE_PROVIDERS: Provider[] = [CrowPeople, CrowUsers, HubBinding, HubPeople, Membership, OpenPeople, TycoPeople];
