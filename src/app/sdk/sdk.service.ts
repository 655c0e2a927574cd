import { Injectable, inject } from '@angular/core';
import { Device } from '#platform/device';
import { Http, HttpFailure } from '#platform/http';
import { SessionService } from '#core/session.service';
import { VendorFacade, type Command } from './facade.ts';
import type { RequestParams } from './values.ts';

/** The road to the vendors' clouds. Pages bring it along; whatever starts before the sign-in loads it with import(). */
@Injectable({ providedIn: 'root' })
export class SdkService extends VendorFacade {
  private readonly session: SessionService;

  constructor() {
    const http = inject(Http);
    const { isNative } = inject(Device);
    super({ isPhone: isNative, send: request => http.send(request) });
    this.session = inject(SessionService);
  }

  override async call(row: Command, params: RequestParams): Promise<unknown> {
    try {
      return await super.call(row, params);
    } catch (error) {
      if (error instanceof HttpFailure && !(await this.session.holds(row.vendor, params))) error.isOutdated = true;
      throw error;
    }
  }
}
