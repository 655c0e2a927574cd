import { Injectable, inject } from '@angular/core';
import { Device } from '#platform/device';
import { Http, HttpFailure } from '#platform/http';
import { CrowSession } from '#core/crow-session';
import { SessionService } from '#core/session.service';
import { VendorFacade, type Command } from './facade.ts';
import type { RequestParams } from './values.ts';

/** The road to the vendors' clouds. Pages bring it along; whatever starts before the sign-in loads it with import(). */
@Injectable({ providedIn: 'root' })
export class SdkService extends VendorFacade {
  private readonly crowSession: CrowSession;
  private readonly session: SessionService;

  constructor() {
    const http = inject(Http);
    const { isNative } = inject(Device);
    super({ isPhone: isNative, send: request => http.send(request) });
    this.crowSession = inject(CrowSession);
    this.session = inject(SessionService);
  }

  override async call(row: Command, params: RequestParams): Promise<unknown> {
    try {
      return await super.call(row, params);
    } catch (error) {
      const token = await this.newToken(row, params, error);
      if (token) return this.call(row, { ...params, token });
      if (error instanceof HttpFailure && !(await this.session.holds(row.vendor, params))) error.isOutdated = true;
      throw error;
    }
  }

  /** Nobody who stands before an open Crow panel shall have to sign in there first. */
  private async newToken({ vendor }: Command, { token, control_panel_mac }: RequestParams, error: unknown): Promise<string | undefined> {
    const isOver = vendor === 'Crow' && error instanceof HttpFailure && error.status === 401 && control_panel_mac;
    return isOver && typeof token === 'string' ? this.crowSession.renew(token) : undefined;
  }
}
