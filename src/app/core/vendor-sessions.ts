import { Injectable, Injector, inject } from '@angular/core';
import { takeUntil, type Subscription } from 'rxjs';
import { Documents } from '#platform/documents';
import { Store } from '#platform/store';
import { AppLog } from './app-log.ts';
import { failureText } from './failure-text.ts';
import { messageOf } from './logger.service.ts';
import { Navigation } from './navigation.ts';
import { Overlays } from './overlays.ts';
import type { SystemRecord } from './records.ts';
import { SessionService } from './session.service.ts';
import { TranslatePipe } from './translate.pipe.ts';
import type { TextKey } from './translate.service.ts';

export interface HubTokens {
  aToken: string;
  rToken: string;
}

/** Words of the hub's cloud, all of which must occur, and what they mean to people. The first row that fits wins. */
const HUB_WORDS: readonly (readonly [words: string[], key: TextKey, duration: number])[] = [
  [['The user is already bound to the hub'], 'USER_ALREADY_INVITED', 1000],
  [['failed phone format'], 'ENTER_VALID_PHONE', 2500],
  [['Overlaps with validated account credentials'], 'ACCOUNT_PHONE_EXISTS', 3500],
  [['bad or discarded token'], 'INCORRECT_CODE', 2500],
  [['Size must be between 2 and 6'], 'INVALID_CODE_FORMAT', 2500],
  [['Wrong login or password'], 'INVALID_AJAX_PW', 1000],
  [['delete room that contains any device'], 'CANT_DELETE_ROOM', 3000],
  [['delete group that contains any device'], 'CANT_DELETE_GROUP', 3000],
  [['Device QR code should be in format 00000'], 'WRONG_DEV_ID_FORMAT', 2500],
  [['WRONG_STATE'], 'CANNOT_PERFORM_OPERATION', 2500],
  [['master_key_in_use'], 'CODE_ALREADY_IN_USE', 4000],
  [['Hub QR code should be in format'], 'REG_KEY_FORMAT', 4000],
  [['RECEIVER_OFFLINE'], 'HUB_OFFLINE', 3000],
  [['Forbidden'], 'NO_PERMISSION', 2500],
  [['bad_password_hash_or_new_phone'], 'ENTER_VALID_PHONE', 3000],
  [['not_unique_new_phone'], 'ACCOUNT_PHONE_EXISTS', 3000],
  [['invalid_master_key'], 'INVALID_HUB_CODE', 3000],
  [['Malformed Object id'], 'HUB_ID_WRONG', 3000],
  [["RangeExtender device doesn't support binding to"], 'DEVICE_BINDING_NOT_SUPPORTED', 3500],
  [['Hub must have at least one linked keypad-like device with nfc enabled'], 'HUB_NFC_INFO', 5000],
  [['Access card operation already in progress'], 'OP_IN_PROGRESS', 3000],
  [['profi_does_not_exist'], 'INSTALLER_NOT_FOUND_WITH_EMAIL', 3000],
  [['requests per minute', 'exceeded'], 'REQUESTS_EXCEEDED', 4000],
];

/** Each page of a hub asks for new tokens. Those that were fetched for the page before are new enough. */
const FRESH = 60_000;

/** The sessions at the vendors' clouds: how they are renewed, and how they end. Each ends once, however many calls notice it. */
@Injectable({ providedIn: 'root' })
export class VendorSessions {
  private readonly documents = inject(Documents);
  private readonly injector = inject(Injector);
  private readonly log = inject(AppLog);
  private readonly navigation = inject(Navigation);
  private readonly overlays = inject(Overlays);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  private readonly ending = new Map<string, Promise<void>>();
  private refreshing?: Promise<HubTokens | undefined>;
  private newest = { token: '', time: 0 };
  private systemSubscribe?: Subscription;
  private watched = '';

  async handleAjaxError(err: unknown): Promise<void> {
    void this.log.add(messageOf(err) ?? this.tp.transform('SOMETHING_WRONG'), err, 'error');
    const text = failureText(err);
    const isOutdated = typeof err === 'object' && err !== null && 'isOutdated' in err && err.isOutdated === true;
    if (text.includes('User is not authorized') || err === 'TOKEN_NULL') {
      // Of a session that has ended the user knows. In a new one a command failed, and only that.
      if (isOutdated) return (await this.store.get('ajaxToken')) ? this.overlays.showToast(this.tp.transform('SOMETHING_WRONG'), 2000) : undefined;
      await this.overlays.closeModal();
      return this.ajaxTokenExpired();
    }
    const [words, key, duration] = HUB_WORDS.find(([words]) => words.every(word => text.includes(word))) ?? [[], 'SOMETHING_WRONG' as const, 2000];
    if (!words.length && text.includes('TOKEN_NULL')) return;
    this.overlays.showToast(this.tp.transform(key), duration);
    if (key === 'REQUESTS_EXCEEDED' && !isOutdated) {
      await this.overlays.closeTopModal();
      await this.ajaxTokenExpired(key);
    }
  }

  /** With a reason, the user has been told already. */
  ajaxTokenExpired(reason?: string): Promise<void> {
    return this.once('hub', async () => {
      await this.store.remove('ajaxToken', 'ajaxRefreshToken', 'macAndName');
      if (!reason) this.overlays.showToast(this.tp.transform('SESSION_EXPIRED'), 2500, 'top');
      await this.navigation.toRoot('/start-panel');
    });
  }

  /** Only the session with these tokens: one that was opened since stays. Without tokens it is the present one. */
  async sessionExpired(uToken?: string | null, sToken?: string | null): Promise<void> {
    if (!(await this.session.holds('Tyco', { uToken, sToken }))) return;
    await this.once('PowerManage', async () => {
      const { serverUrl, serverVersion, user, macAndName } = await this.store.read('serverUrl', 'serverVersion', 'user', 'macAndName');
      await this.store.remove('userToken', 'userTokens', 'sessionToken', 'userCodesTyco', 'macAndName');
      if (uToken && sToken && serverUrl && Number(serverVersion) > 4) void this.logoutTyco(uToken, sToken, serverUrl, Number(serverVersion));
      await this.overlays.closeModal();
      this.overlays.showToast(this.tp.transform('SESSION_EXPIRED'), 2500, 'top');
      void this.log.add('SESSION_EXPIRED', { info: macAndName, user: user?.email, sU: serverUrl, sV: serverVersion });
      await this.navigation.toRoot('/start-panel');
    });
  }

  /**
   * The hub's tokens, renewed. All callers share one request. When the cloud refuses, the session ends and there is no answer;
   * without a connection the old ones come back, and the caller's own request tells that there is none.
   */
  refreshAjaxToken(): Promise<HubTokens | undefined> {
    return (this.refreshing ??= this.renew().finally(() => (this.refreshing = undefined)));
  }

  private async renew(): Promise<HubTokens | undefined> {
    const { ajaxUID, ajaxToken: before, ajaxRefreshToken: sent } = await this.store.read('ajaxUID', 'ajaxToken', 'ajaxRefreshToken');
    if (!ajaxUID || !sent) {
      await this.handleAjaxError('TOKEN_NULL');
      return undefined;
    }
    if (before && before === this.newest.token && Date.now() - this.newest.time < FRESH) return { aToken: before, rToken: sent };
    this.session.runOut = before;
    // Meanwhile somebody may have signed in anew, or out.
    const isStillOurs = async () => (await this.store.get('ajaxRefreshToken')) === sent;
    try {
      const reply = (await (await this.sdk()).getRefreshToken(ajaxUID, sent)) as { sessionToken?: string; refreshToken?: string } | undefined;
      if (!reply?.sessionToken || !reply.refreshToken) throw new Error('The reply holds no tokens');
      if (await isStillOurs()) {
        await this.store.write({ ajaxToken: reply.sessionToken, ajaxRefreshToken: reply.refreshToken });
        this.newest = { token: reply.sessionToken, time: Date.now() };
      }
    } catch (error) {
      const isRefused = [400, 401, 403].includes((error as { status?: number }).status ?? 0);
      if (isRefused && (await isStillOurs())) await this.handleAjaxError('TOKEN_NULL');
    }
    const { ajaxToken, ajaxRefreshToken } = await this.store.read('ajaxToken', 'ajaxRefreshToken');
    return ajaxRefreshToken ? { aToken: ajaxToken ?? '', rToken: ajaxRefreshToken } : undefined;
  }

  watchSystem(serial: string): void {
    this.systemUnsub();
    this.watched = serial;
    this.systemSubscribe = this.getSystemBySerialNumber(serial)
      .pipe(takeUntil(this.session.ended))
      .subscribe({
        next: ({ records: [system] }) => {
          if (!system || system.contractState === 'Accepted') return;
          this.overlays.showToast(`The panel (${serial}) is deactivated.`, 2500);
          void this.overlays.closeModal().then(() => this.navigation.toRoot('/start-panel'));
        },
        error: error => void this.log.add('SYSTEM_NOT_WATCHED', error, 'error'),
      });
  }

  /** With a serial: unless another system is watched by now. */
  systemUnsub(serial = this.watched): void {
    if (serial === this.watched) this.systemSubscribe?.unsubscribe();
  }

  getSystemBySerialNumber(serial: string) {
    return this.documents.live<SystemRecord>('Systems', { where: [['serialNumber', '==', serial.toUpperCase()]] });
  }

  /** Nobody waits for it: the session is over for the app, whatever the server says. */
  async logoutTyco(uToken: string, sToken: string, url: string, apiVersion: number): Promise<void> {
    try {
      await (await this.sdk()).logoutTyco({ uToken, sToken, url, apiVersion });
    } catch (error) {
      void this.log.add('TYCO_LOGOUT_FAILED', error, 'info');
    }
  }

  private async once(vendor: 'hub' | 'PowerManage', end: () => Promise<void>): Promise<void> {
    const running = this.ending.get(vendor) ?? end().finally(() => this.ending.delete(vendor));
    this.ending.set(vendor, running);
    await running;
  }

  private async sdk() {
    const { SdkService } = await import('#sdk/sdk.service');
    return this.injector.get(SdkService);
  }
}
