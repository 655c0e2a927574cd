import { EnvironmentInjector, Injectable, inject, runInInjectionContext } from '@angular/core';
import { SessionService } from '#core/accounts/session.service';
import { Homes } from '#core/homes/homes';
import { DahuaSDKService } from './dahua-sdk.service.ts';
import { CameraFailure } from './easy4ip.service.ts';

/** The platform has this panel's account already. */
const EXISTS = 'SUB1010';
/** Tokens, or the account, are no longer valid. */
const RUN_OUT = ['SUB1008', 'TK1002'];
/** How often work is repeated with new tokens. */
const REPEATS = 2;
const PAGE = 50;

/** The account that the cameras of one panel belong to. It bears the panel's id as its name. */
export class CameraAccount {
  readonly sdk = new DahuaSDKService();
  private readonly homes = inject(Homes);
  private readonly panel: string;
  private openid = '';
  private ready?: Promise<void> | undefined;

  constructor(panel: string) {
    this.panel = panel;
  }

  /** Does something with valid tokens, if this user may see the panel's cameras: the platform would show the app those of any panel. */
  async ask<Reply>(work: (sdk: DahuaSDKService) => Promise<Reply>): Promise<Reply> {
    await this.homes.ensureMayWatch(this.panel);
    for (let repeats = 0; ; repeats++) {
      const ready = (this.ready ??= this.initForList());
      try {
        await ready;
        return await work(this.sdk);
      } catch (error) {
        // Another call may have renewed the tokens meanwhile.
        if (hasRunOut(error) && this.ready === ready) this.forget();
        if (!hasRunOut(error) || repeats === REPEATS) throw error;
      }
    }
  }

  private forget(): void {
    [this.openid, this.ready] = ['', undefined];
    this.sdk.clearToken();
  }

  private async initForList(): Promise<void> {
    try {
      this.sdk.setAdminToken(await this.sdk.getToken());
      this.openid = await this.createSubAccount();
      this.sdk.setSubAccountToken(this.openid, await this.sdk.getSubAccountToken(this.openid));
    } catch (error) {
      if (hasRunOut(error)) this.forget();
      else this.ready = undefined;
      throw error;
    }
  }

  private async createSubAccount(): Promise<string> {
    if (!this.panel) throw new Error('NOTHING_TO_CREATE');
    if (this.openid) return this.openid;
    try {
      return known(await this.sdk.createSubAccount(this.panel));
    } catch (error) {
      if (!(error instanceof CameraFailure) || error.code !== EXISTS) throw error;
    }
    const found = await this.sdk.getOpenIdByAccount(this.panel).catch(() => undefined);
    return found ? known(found) : this.searchSubAccount();
  }

  /** Looks for the panel's account page by page. */
  private async searchSubAccount(): Promise<string> {
    for (let page = 1, listed = 0; ; page++) {
      const { total, accounts } = await this.sdk.listSubAccount(page, PAGE);
      const openid = accounts.findLast(({ account }) => account === this.panel)?.openid;
      if (openid) return openid;
      listed += accounts.length;
      if (!accounts.length || listed >= total) throw new Error('NO_SUBACCOUNT');
    }
  }

  /** The account's id at the platform: new cameras are added to it. */
  async id(): Promise<string> {
    return this.ask(async () => this.openid);
  }
}

const hasRunOut = (error: unknown): boolean => error instanceof CameraFailure && RUN_OUT.includes(error.code);

function known({ openid }: { openid?: string | null | undefined }): string {
  if (!openid) throw new Error('NO_OPENID');
  return openid;
}

/** The accounts of this user's panels. They outlive the panels' pages, so that who comes back waits for no token. */
@Injectable({ providedIn: 'root' })
export class CameraAccounts {
  private readonly environment = inject(EnvironmentInjector);
  private readonly accounts = new Map<string, CameraAccount>();

  constructor() {
    inject(SessionService).ended.subscribe(() => this.accounts.clear());
  }

  of(panel: string): CameraAccount {
    const account = this.accounts.get(panel) ?? runInInjectionContext(this.environment, () => new CameraAccount(panel));
    this.accounts.set(panel, account);
    return account;
  }
}
