import { Injectable, inject } from '@angular/core';
import { Store } from '#platform/store';
import { AlarmSources } from '#core/alarm-sources';
import { leavesDoubt } from '#core/failure-text';
import { FirebaseService } from '#core/firebase.service';
import { InvitationService, hasJoined, isMember } from '#core/invitation.service';
import { LoggerService } from '#core/logger.service';
import { earlierCrow, type PushPanel } from '#core/push-record';
import type { AccountRecord, FcmTokenRecord, SystemRecord, SystemUserEntry } from '#core/records';
import { TycoFunctions, hasNotReached } from '#core/tyco-functions';
import { VendorSignIn } from '#core/vendor-sign-in.service';
import { within } from '#core/within';
import { SdkService } from '#sdk/sdk.service';

/** Milliseconds that a vendor's cloud gets for one home. */
const PATIENCE = 15_000;

/** Takes somebody who goes for good out of all homes: whoever gets the address later must find no door open. */
@Injectable({ providedIn: 'root' })
export class LeavingHomes {
  private readonly firebase = inject(FirebaseService);
  private readonly functions = inject(TycoFunctions);
  private readonly logger = inject(LoggerService);
  private readonly office = inject(InvitationService);
  private readonly sdk = inject(SdkService);
  private readonly signIns = inject(VendorSignIn);
  private readonly sources = inject(AlarmSources);
  private readonly store = inject(Store);

  /**
   * Also those that the person is only invited to. Crow homes are listed by their own cloud, and by the record of the person's phones.
   * Fails unless surely all are found.
   */
  async homesOf(user: AccountRecord): Promise<SystemRecord[]> {
    const { email } = user;
    const [joined, inviting, phones] = await Promise.all([
      this.office.systemsOf(email),
      this.office.systemsInviting(email),
      this.firebase.getFCMtokenByEmail(email),
    ]);
    const listed = await this.listCrow(user, phones);
    const macs = new Set([...phones.flatMap(({ homesOnRecord = [] }) => homesOnRecord), ...(listed ?? []).map(({ id }) => id)]);
    const crow = await Promise.all([...macs].map(mac => this.office.findSystem(mac)));
    const isNamed = (system: SystemRecord) => hasJoined(system, email) || system.users?.some(entry => isMember(entry, { email }));
    const all = [...joined, ...inviting, ...crow].flatMap(system => (system && isNamed(system) ? [system] : []));
    return [...new Map(all.map(system => [system.id, system])).values()];
  }

  /** Undefined without a session: who has no Crow account, or another password there, must be able to go, too. */
  private async listCrow(user: AccountRecord, phones: readonly FcmTokenRecord[]): Promise<PushPanel[] | undefined> {
    try {
      await this.crowToken(user); // the list is read with the stored one
      return await this.sources.listCrow(phones.flatMap(earlierCrow));
    } catch (error) {
      if (leavesDoubt(error)) throw error;
      void this.logger.handleError(error);
      return undefined;
    }
  }

  /** What a vendor's cloud doesn't do keeps nobody in the record. True when a code may go on working at a panel that couldn't be reached. */
  async leave(system: SystemRecord, user: AccountRecord): Promise<boolean> {
    const own = system.users?.find(entry => isMember(entry, { email: user.email }));
    const failures: unknown[] = [];
    for (const step of own ? this.stepsOut(system, own, user) : []) {
      await within(PATIENCE, step()).catch(error => {
        if ((error as { status?: number }).status === 404) return; // an earlier try has done it
        failures.push(error);
        void this.logger.handleError(error);
      });
    }
    await this.office.removeMember(system.id, { email: user.email });
    return !!own?.userCode && failures.some(error => leavesDoubt(error) || hasNotReached(error));
  }

  /** At the vendor, as far as the person's own rights go. Each counts, whatever becomes of the others. */
  private stepsOut({ vendorName, serialNumber, serverUrl = '' }: SystemRecord, own: SystemUserEntry, user: AccountRecord): (() => Promise<unknown>)[] {
    const { crowId, userCode, userSlot } = own;
    const crow = async () => ({ token: await this.crowToken(user), control_panel_mac: serialNumber });
    switch (vendorName) {
      case 'CROW':
        return [
          ...(crowId && userCode ? [async () => this.sdk.deleteUser({ ...(await crow()), output_id: crowId, personalCode: userCode })] : []),
          async () => this.sdk.deletePanel(await crow()),
        ];
      case 'TYCO': // the first place is the owner's
        return userSlot ? [() => this.functions.call('REMOVE_USER_FROM_PANEL', { panelId: serialNumber, slotId: userSlot, server: serverUrl })] : [];
      case 'AJAX':
        return [() => this.unbind(serialNumber, user)];
      default:
        return [];
    }
  }

  private async unbind(hubId: string, user: AccountRecord): Promise<void> {
    const access = await this.signIns.hub(user);
    if ('failure' in access) throw access.error ?? new Error('No session at the hubs');
    const userId = (await this.store.get('ajaxUID')) ?? '';
    await this.sdk.unbindUserFromHub({ token: access.token, body: { userId, hubId, boundUserId: userId } });
  }

  private async crowToken(user: AccountRecord): Promise<string> {
    const kept = await this.store.get('access_token');
    if (kept) return kept;
    const access = await this.signIns.crow(user);
    if ('token' in access) return access.token;
    if (access.error) throw access.error;
    return '';
  }
}
