import { Injectable, inject } from '@angular/core';
import { Device } from '#platform/device';
import { Http, HttpFailure } from '#platform/http';
import { Store } from '#platform/store';
import { VendorFacade, type Command } from './facade.ts';
import type { RequestParams } from './values.ts';

/** The road to the vendors' clouds. Pages bring it along; whatever starts before the sign-in loads it with import(). */
@Injectable({ providedIn: 'root' })
export class SdkService extends VendorFacade {
  private readonly store: Store;

  constructor() {
    const http = inject(Http);
    const { isNative } = inject(Device);
    super({ isPhone: isNative, send: request => http.send(request) });
    this.store = inject(Store);
  }

  override async call(row: Command, params: RequestParams): Promise<unknown> {
    try {
      return await super.call(row, params);
    } catch (error) {
      if (error instanceof HttpFailure && (await this.isOutdated(row.vendor, params))) error.isOutdated = true;
      throw error;
    }
  }

  /** Whether it was sent with a token that the store no longer holds. */
  private async isOutdated(vendor: Command['vendor'], { token, uToken, sToken }: RequestParams): Promise<boolean> {
    const stored = await this.store.read('access_token', 'ajaxToken', 'userToken', 'userTokens', 'sessionToken');
    if (vendor === 'Crow') return !!token && token !== stored.access_token;
    if (vendor === 'Ajax') return !!token && token !== stored.ajaxToken;
    const userTokens = [stored.userToken, ...Object.values(stored.userTokens ?? {})];
    return (!!uToken && !userTokens.includes(uToken as string)) || (!!sToken && sToken !== stored.sessionToken);
  }
}
