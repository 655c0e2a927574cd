import { Injectable, inject } from '@angular/core';
import { AccountService } from '#core/accounts/account.service';
import type { NewPanel } from '#core/accounts/session.service';
import { UNKNOWN_PANEL, VendorTokens } from '#core/accounts/vendor-tokens';
import { InvitationService } from '#core/homes/invitation.service';
import { LoggerService } from '#core/screen/logger.service';
import { Overlays } from '#core/screen/overlays';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { failureText, leavesDoubt } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import type { TycoEntry } from './panel-list-entry.ts';
import { VendorAccess } from './vendor-access.ts';

type Meaning = 'session over' | 'wrong code' | 'short code' | 'not verified' | TextKey;

/** What a server's refusal means: the first row counts that has a word of it. A `TextKey` is only shown. */
const WORDS: readonly (readonly [words: string[], meaning: Meaning])[] = [
  [['WrongUserToken', 'SessionTokenNotFound'], 'session over'],
  [['WrongUserCode'], 'wrong code'],
  [['LoginTemporaryBlocked', 'LimitReached'], 'LOGIN_TEMP_BLOCKED'],
  [UNKNOWN_PANEL, 'PANEL_NOT_FOUND'],
  [['"key":"user_code","value":"minLength:4"'], 'short code'],
  [['ErrorAccountNotVerified'], 'not verified'],
];

interface Attempt {
  /** The user still waits for this panel. Otherwise nothing is asked or told. */
  isWanted: () => boolean;
  /** A user code that was just typed. */
  typed?: string;
  /** A user token that the server has refused. */
  stale?: string;
}

/** Opens a panel on its PowerManage server, with the user's code. Old servers know no users: there the code is enough. */
@Injectable()
export class TycoLogin {
  private readonly access = inject(VendorAccess);
  private readonly account = inject(AccountService);
  private readonly invService = inject(InvitationService);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(VendorModals);
  private readonly overlays = inject(Overlays);
  private readonly tokens = inject(VendorTokens);
  private readonly tp = inject(TranslatePipe);

  /** By serial, the stored code that the panel has refused. It isn't sent again: the panel would be blocked while people try to remember the new one. */
  private readonly refusedCodes = new Map<string, string>();

  /** Undefined when it can't be opened, and the user has read why; also when people have given up or chosen another system. */
  async open(entry: TycoEntry, attempt: Attempt): Promise<NewPanel | undefined> {
    const { server, mac: serial, docId } = entry;
    const access = isOld(entry) ? { token: '' } : await this.access.tyco(entry, attempt.stale);
    if ('failure' in access) {
      if (!attempt.isWanted()) return undefined;
      return leavesDoubt(access.error) ? this.logger.say('FAILED_CONNECT', 3000) : this.askToSignIn(entry, attempt, 'USER_AUTH_NEEDED');
    }
    if (!attempt.typed && this.refusedCodes.get(serial) === entry.userCode) return attempt.isWanted() ? this.askForCode(entry, attempt) : undefined;
    try {
      const sToken = await this.tokens.panel(server, access.token, serial, attempt.typed || entry.userCode);
      // Nobody has to type it a second time. The panel opens meanwhile, also when this fails.
      if (attempt.typed) void this.keepCode(docId, attempt.typed).catch(error => this.logger.handleError(error));
      return { type: 'tyco', docId, serial, ...server, uToken: access.token, sToken };
    } catch (error) {
      void this.logger.addLogItem('ENTER_PANEL_FAILED', { error, ...about(entry) }, 'error');
      return attempt.isWanted() ? this.react(error, entry, attempt, access.token) : undefined;
    }
  }

  private async react(error: unknown, entry: TycoEntry, attempt: Attempt, uToken: string): Promise<NewPanel | undefined> {
    const text = failureText(error);
    const meaning = WORDS.find(([words]) => words.some(word => text.includes(word)))?.[1];
    switch (meaning) {
      case 'session over':
        if (!isOld(entry) && attempt.stale === undefined) return this.open(entry, { ...attempt, stale: uToken });
        await this.logger.sessionExpired(uToken);
        return this.askForCode(entry, attempt);
      case 'wrong code':
        if (!attempt.typed) this.refusedCodes.set(entry.mac, entry.userCode);
        if (attempt.typed || isOld(entry)) await this.alert('WRONG_USER_CODE');
        return attempt.typed ? undefined : this.askForCode(entry, attempt);
      case 'short code':
        this.logger.say('USER_CODE_4_CHARACTERS', 2500);
        return this.askForCode(entry, attempt);
      case 'not verified':
        return this.askToSignIn(entry, attempt, 'ACC_NOT_VERIFIED');
      case undefined:
        if (leavesDoubt(error)) return this.logger.say('FAILED_CONNECT', 3000);
        void this.logger.addLogItem('ENTER_PANEL_FAILED_PLEASE_CONTACT_INST', { error, ...about(entry) });
        this.logger.showToast(`${this.tp.transform('SOMETHING_WRONG')}. ${this.tp.transform('PLEASE_CONTACT_INST')}`, 4000);
        return undefined;
      default:
        return this.alert(meaning);
    }
  }

  private async askForCode(entry: TycoEntry, { isWanted }: Attempt): Promise<NewPanel | undefined> {
    const field = { text: this.tp.transform('USER_CODE'), isCode: true };
    const answer = await this.overlays.presentInputs(this.tp.transform('UNLOCKING_TYCO_PANEL'), { userCode: field });
    return answer && this.open(entry, { isWanted, typed: answer.userCode });
  }

  private async askToSignIn(entry: TycoEntry, { isWanted, typed }: Attempt, reason: TextKey): Promise<NewPanel | undefined> {
    void this.logger.addLogItem('INTERACTIVE_AUTH_NEEDED_START_PANEL', { reason, ...about(entry) });
    this.logger.say(reason, 2500);
    const user = await this.account.current();
    const isSignedIn = user && (await this.modals.openTycoAuth(user, entry.server));
    return isSignedIn ? this.open(entry, { isWanted, ...(typed && { typed }) }) : undefined;
  }

  private async keepCode(docId: string, userCode: string): Promise<void> {
    const { email = '' } = (await this.account.current()) ?? {};
    await this.invService.keepUserCode(docId, { email }, userCode);
  }

  private async alert(text: TextKey): Promise<undefined> {
    await this.logger.presentConfirmALert(this.tp.transform('ERROR'), undefined, true, this.tp.transform(text));
  }
}

const isOld = ({ server }: TycoEntry): boolean => server.apiVersion <= 4;
const about = ({ server, mac }: TycoEntry) => ({ vendor: 'tyco', sU: server.url, sV: server.apiVersion, serial: mac });
