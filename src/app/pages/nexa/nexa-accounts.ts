import { Injectable, inject } from '@angular/core';
import { defer, filter, map, switchMap, takeUntil, type Observable } from 'rxjs';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { SessionService } from '#core/accounts/session.service';
import { InvitationService } from '#core/homes/invitation.service';
import { FirebaseService } from '#core/records/firebase.service';
import type { NexaAccount, SystemRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { CurrentPanel } from '#panel/current-panel';
import type { NexaBridge } from './nexa-records.ts';
import { NexaService, tokenOf } from './nexa.service.ts';

interface Known {
  system: SystemRecord;
  /** Only the system's owner may replace or remove its account. */
  isOwner: boolean;
}

/** How far the open panel's system gets into the Nexa cloud. */
export type Access =
  | { is: 'unknown'; serial: string } //   the back office knows no such system, or doesn't show it to this user
  | (Known & { is: 'missing' }) //         nobody has connected an account
  | (Known & { is: 'refused' }) //         its password has changed, or can't be read
  | (Known & { is: 'open'; email: string; password: string; token: string; bridges: NexaBridge[] });

/**
 * The Nexa account of a system. Its password stands encrypted in the system's record, and nowhere else: on the phone it lives
 * only as long as the page.
 */
@Injectable()
export class NexaAccounts {
  private readonly account = inject(AccountService);
  private readonly current = inject(CurrentPanel);
  private readonly encryption = inject(EncryptionService);
  private readonly firebase = inject(FirebaseService);
  private readonly logger = inject(LoggerService);
  private readonly nexa = inject(NexaService);
  private readonly overlays = inject(Overlays);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);
  private readonly systems = inject(InvitationService);
  private readonly tp = inject(TranslatePipe);

  /** Signs in with what the system's record holds. `changed`: as this phone has just written it; a reading may not know that yet. */
  async read(changed?: SystemRecord): Promise<Access> {
    await this.store.remove('nexaToken'); // earlier versions left the password there
    const { id } = await this.current.read();
    const [system, user] = await Promise.all([changed ?? this.systems.findSystem(id), this.account.current()]);
    if (!system) return { is: 'unknown', serial: id.toUpperCase() };
    const known = { system, isOwner: !!user && user.email === system.cUserEmail };
    const { email, password: encrypted } = system.nexa ?? {};
    if (!email || !encrypted) return { is: 'missing', ...known };
    const password = await this.encryption.decrypt(encrypted);
    if (!password || (await this.nexa.authToNexa(email, password)) === 'refused') return { is: 'refused', ...known };
    const token = tokenOf(email, password);
    return { is: 'open', ...known, email, password, token, bridges: (await this.nexa.getConnectedBridges(token)).found };
  }

  /** The system's record, again after each change; undefined for who has left the home. */
  follow(): Observable<SystemRecord | undefined> {
    return defer(() => this.current.read()).pipe(
      switchMap(({ id }) => this.systems.getSystemBySerialNumber(id)),
      filter(({ isCurrent }) => isCurrent),
      map(({ records: [system] }) => system),
      takeUntil(this.session.ended),
    );
  }

  /** Asks for an account until one is accepted and stored, it fails or people give up. Answers with the changed record. */
  async connect(system: SystemRecord): Promise<SystemRecord | undefined> {
    for (;;) {
      let answer: Promise<NexaAccount | 'refused' | 'failed'> | undefined;
      await this.overlays.presentInputs(
        this.tp.transform('NEXA_AUTH'),
        {
          email: { text: `Nexa ${this.tp.transform('EMAIL').toLowerCase()}`, isEmail: true },
          pw: { text: `Nexa ${this.tp.transform('PASSWORD').toLowerCase()}`, isPassword: true },
        },
        {
          message: this.tp.transform('AUTH_TO_NEXA'),
          ok: 'NEXT',
          accept: async ({ email, pw }) => {
            if (email.trim() && pw) return !!(await (answer ??= this.save(system, email.trim(), pw)));
            this.logger.say('INVALID_UCODE_R_ACCESS', 2000);
            return false;
          },
        },
      );
      const outcome = await answer;
      if (typeof outcome === 'object') return { ...system, nexa: outcome };
      if (outcome !== 'refused') return undefined;
      this.logger.say('WRONG_CREDENTIALS', 2500);
    }
  }

  /** Tries the account, and stores it. A password that couldn't be read again isn't stored. */
  private async save({ id }: SystemRecord, email: string, pw: string): Promise<NexaAccount | 'refused' | 'failed'> {
    try {
      tokenOf(email, pw);
      const password = await this.encryption.encrypt(pw);
      if (!password) throw new Error('The password is too long');
      if ((await this.nexa.authToNexa(email, pw)) === 'refused') return 'refused';
      await this.firebase.updateNexaInSystem(id, { email, password });
      return { email, password };
    } catch (error) {
      this.logger.tell(error, 'SOMETHING_WRONG', 2500);
      return 'failed';
    }
  }

  async remove({ id }: SystemRecord): Promise<void> {
    await this.firebase.updateNexaInSystem(id, null);
  }
}
