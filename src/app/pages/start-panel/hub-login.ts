import { Injectable, inject } from '@angular/core';
import * as z from 'zod/mini';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import type { NewPanel } from '#core/accounts/session.service';
import { isUnknownHub } from '#core/accounts/vendor-tokens';
import { LoggerService } from '#core/screen/logger.service';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { isOffline, leavesDoubt } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { tail } from '#sdk/address';
import { SdkService } from '#sdk/sdk.service';
import type { HubEntry } from './panel-list-entry.ts';
import { VendorAccess } from './vendor-access.ts';

/** Somebody whose role can't be read gets no administrator's rights. */
const HubUser = z.looseObject({ hubBindingRole: z.catch(z.enum(['MASTER', 'USER', 'PRO']), 'USER') });

/** Opens a hub: asks its cloud what the user may do there. */
@Injectable()
export class HubLogin {
  private readonly access = inject(VendorAccess);
  private readonly account = inject(AccountService);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(VendorModals);
  private readonly sdk = inject(SdkService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  /** Undefined when it can't be opened, and the user has read why; also when people have given up or chosen another system. */
  async open(entry: HubEntry, isWanted: () => boolean): Promise<NewPanel | undefined> {
    const access = await this.access.hub();
    if ('failure' in access) {
      if (access.failure === 'too-many-requests' || !isWanted()) return undefined;
      return leavesDoubt(access.error) ? this.logger.say('FAILED_CONNECT', 3000) : this.askToSignIn(entry, isWanted);
    }
    const userId = (await this.store.get('ajaxUID')) ?? '';
    try {
      const reply = await this.sdk.getHubInfo({ token: access.token, body: { userId, hubId: entry.mac, more: tail`users/${userId}` } });
      const user = HubUser.parse(reply);
      return { type: 'ajax', docId: entry.docId, role: user.hubBindingRole, user };
    } catch (error) {
      void this.logger.handleError(error);
      return isWanted() ? this.explain(error, entry) : undefined;
    }
  }

  private async explain(error: unknown, { mac }: HubEntry): Promise<undefined> {
    const isForeign = isUnknownHub(error);
    if (!isForeign && !isOffline(error)) return void (await this.logger.handleAjaxError(error));
    if (isForeign) this.logger.showToast(this.tp.transform('USER_NOT_BELONG') + mac, 3000);
    else this.logger.say('FAILED_CONNECT', 3000);
  }

  private async askToSignIn(entry: HubEntry, isWanted: () => boolean): Promise<NewPanel | undefined> {
    void this.logger.addLogItem('AJAX_USER_AUTH_NEEDED_START_PANEL', { vendor: 'ajax', serial: entry.mac });
    this.logger.say('USER_AUTH_NEEDED', 2500);
    const user = await this.account.current();
    return user && (await this.modals.openAjaxAuth(user)) ? this.open(entry, isWanted) : undefined;
  }
}
