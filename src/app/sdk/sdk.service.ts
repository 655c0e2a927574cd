import { Injectable, inject } from '@angular/core';
import { Http, HttpFailure } from '#platform/network/http';
import { Device } from '#platform/phone/device';
import { SessionService } from '#core/accounts/session.service';
import { mentions } from '#core/texts/failure-text';
import { VendorFacade } from './facade.ts';
import { REQUESTS, type RequestName } from './requests.ts';
import type { RequestParams } from './values.ts';
import { VendorRenewal, type Renewal } from './vendor-renewal.ts';

/** Tokens that a cloud gave when the page was opened, one that was renewed since then, and a new one. */
const TRIES = 3;

/** The road to the vendors' clouds. Pages bring it along; whatever starts before the sign-in loads it with import(). */
@Injectable({ providedIn: 'root' })
export class SdkService extends VendorFacade {
  private readonly renewal: VendorRenewal;
  private readonly session: SessionService;

  constructor() {
    const http = inject(Http);
    const { isNative } = inject(Device);
    super({ isPhone: isNative, send: request => http.send(request) });
    this.renewal = inject(VendorRenewal);
    this.session = inject(SessionService);
  }

  /** A session that has run out is renewed, and the call goes out again. What comes after a logout reaches nobody. */
  override async call(name: RequestName | undefined, params: RequestParams): Promise<unknown> {
    const { ends } = this.session;
    const reply = await (!name || isSignIn(name) ? super.call(name, params) : this.callInSession(name, params));
    if (ends !== this.session.ends) throw new HttpFailure('The user has signed out');
    return reply;
  }

  private async callInSession(name: RequestName, given: RequestParams): Promise<unknown> {
    const { vendor } = REQUESTS[name];
    let params = given;
    for (let tries = 1; ; tries++) {
      const failure = lacksToken(vendor, params)
        ? new HttpFailure('Not sent: the token is missing', 401)
        : await this.failureOf(() => super.call(name, params));
      if ('reply' in failure) return failure.reply;
      if (tries === TRIES || !hasRunOut(vendor, failure)) throw failure;
      const renewed = await this.renew(vendor, params, failure);
      if (typeof renewed === 'string') {
        if (renewed === 'over') failure.isSessionOver = true;
        if (renewed === 'gone') failure.isPanelGone = true;
        throw failure;
      }
      params = { ...params, ...renewed };
    }
  }

  private async failureOf(call: () => Promise<unknown>): Promise<HttpFailure | { reply: unknown }> {
    try {
      return { reply: await call() };
    } catch (error) {
      if (error instanceof HttpFailure) return error;
      throw error;
    }
  }

  private renew(vendor: Vendor, params: RequestParams, failure: HttpFailure): Promise<Renewal> {
    if (vendor === 'Crow') return this.renewal.crow(params);
    return vendor === 'Ajax' ? this.renewal.hub(params) : this.renewal.tyco(params, failure);
  }
}

type Vendor = (typeof REQUESTS)[RequestName]['vendor'];

const isSignIn = (name: RequestName): boolean => {
  const row = REQUESTS[name];
  return ('device' in row && row.device === 'Auth') || name === 'refreshToken' || name === 'panelLogin';
};

/** Old servers know no user tokens. */
function lacksToken(vendor: Vendor, params: RequestParams): boolean {
  const isEmpty = (name: string) => name in params && !params[name];
  if (vendor === 'Crow' || vendor === 'Ajax') return isEmpty('token');
  return isEmpty('sToken') || (Number(params['apiVersion']) > 4 && isEmpty('uToken'));
}

/** What a cloud says of a session that has run out, whatever the status. */
const WORDS: Partial<Record<Vendor, readonly string[]>> = {
  Ajax: ['User is not authorized'],
  PowerManage: ['WrongUserToken', 'SessionTokenNotFound', 'Unable to recognize session token'],
};

const hasRunOut = (vendor: Vendor, failure: HttpFailure): boolean => failure.status === 401 || mentions(failure, ...(WORDS[vendor] ?? []));
