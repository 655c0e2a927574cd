import { Injectable, inject } from '@angular/core';
import type { CrowSignIn, HubSignIn, TycoSignIn } from '#core/accounts/typed-sign-in';
import type { Server } from '#core/accounts/vendor-sign-in.service';
import type { AccountRecord } from '#core/records/records';
import { Modals } from '#core/screen/modals';

/**
 * Asks people to sign in to a vendor's cloud, to register there, or to choose a new password. When a modal answers, the
 * password and the tokens are stored; without an answer it was cancelled.
 */
@Injectable({ providedIn: 'root' })
export class VendorModals {
  private readonly modals = inject(Modals);

  /** `panel`: where people may wonder which one needs it. */
  async openTycoAuth(user: AccountRecord, { url, apiVersion }: Server, panel?: string): Promise<TycoSignIn | undefined> {
    const { TycoAuthComponent } = await import('#account/tyco-auth.component');
    return this.modals.open(TycoAuthComponent, { user, sU: url, sV: apiVersion, panel }, { cssClass: 'mini-modal' });
  }

  async openCrowAuth(user: AccountRecord): Promise<CrowSignIn | undefined> {
    const { CrowAuthComponent } = await import('#account/crow-auth.component');
    return this.modals.open(CrowAuthComponent, { user }, { cssClass: 'mini-modal' });
  }

  async openAjaxAuth(user: AccountRecord): Promise<HubSignIn | undefined> {
    const { AjaxAuthComponent } = await import('#account/ajax-auth.component');
    const answer = await this.modals.open(AjaxAuthComponent, { user }, { cssClass: 'mini-modal' });
    return typeof answer === 'object' ? answer : undefined;
  }

  /** After `changeUserPhone`: asks for the codes that the hub's cloud has sent. True when it took them. */
  async confirmAjaxPhone(user: AccountRecord, ajaxUID: string, aToken: string): Promise<boolean> {
    const { AjaxAuthComponent } = await import('#account/ajax-auth.component');
    return (await this.modals.open(AjaxAuthComponent, { user, ajaxUID, aToken }, { cssClass: 'mini-modal' })) === 'SUCCESS_PHONE_CONFIRM';
  }
}
