import { Injectable, inject } from '@angular/core';
import { Device } from '#platform/device';
import { Http, HttpFailure } from '#platform/http';
import { mentions } from '#core/failure-text';
import { SessionService } from '#core/session.service';
import { VendorRenewal, type Renewal } from '#core/vendor-renewal';
import { VendorFacade, type Command } from './facade.ts';
import type { RequestParams } from './values.ts';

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
  override async call(row: Command, params: RequestParams): Promise<unknown> {
    const { ends } = this.session;
    const reply = await (isSignIn(row) ? super.call(row, params) : this.callInSession(row, params));
    if (ends !== this.session.ends) throw new HttpFailure('The user has signed out');
    return reply;
  }

  private async callInSession(row: Command, given: RequestParams): Promise<unknown> {
    let params = given;
    for (let tries = 1; ; tries++) {
      const failure = lacksToken(row, params) ? new HttpFailure('Not sent: the token is missing', 401) : await this.failureOf(() => super.call(row, params));
      if ('reply' in failure) return failure.reply;
      if (tries === TRIES || !hasRunOut(row, failure)) throw failure;
      const renewed = await this.renew(row, params, failure);
      if (typeof renewed === 'string') {
        if (renewed === 'over') failure.isSessionOver = true;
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

  private renew({ vendor }: Command, params: RequestParams, failure: HttpFailure): Promise<Renewal> {
    if (vendor === 'Crow') return this.renewal.crow(params);
    return vendor === 'Ajax' ? this.renewal.hub(params) : this.renewal.powerManage(params, failure);
  }
}

const isSignIn = ({ device, request }: Command): boolean => device === 'Auth' || request === 'refreshToken' || request === 'panelLogin';

/** Old servers know no user tokens. */
function lacksToken({ vendor }: Command, params: RequestParams): boolean {
  const isEmpty = (name: string) => name in params && !params[name];
  if (vendor === 'Tyco') return isEmpty('sToken') || (Number(params['apiVersion']) > 4 && isEmpty('uToken'));
  return (vendor === 'Crow' || vendor === 'Ajax') && isEmpty('token');
}

function hasRunOut({ vendor }: Command, failure: HttpFailure): boolean {
  if (vendor === 'Tyco') return failure.status === 401 || mentions(failure, 'WrongUserToken', 'SessionTokenNotFound', 'Unable to recognize session token');
  return (vendor === 'Crow' || vendor === 'Ajax') && failure.status === 401;
}
