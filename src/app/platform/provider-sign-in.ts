import { Injectable } from '@angular/core';

/** What Google or Apple says of the account that was chosen. */
export interface ProviderReply {
  idToken: string;
  accessToken?: string;
  /** Apple tells it only the first time. */
  email?: string;
  fullName?: { givenName?: string; middleName?: string; familyName?: string; namePrefix?: string; nameSuffix?: string };
}

/** The providers' own account choosers: the plugin on phones, a window in browsers. Undefined when it was closed. */
@Injectable({ providedIn: 'root' })
export class ProviderSignIn {
  google(): Promise<ProviderReply | undefined> {
    return Promise.reject(new Error('Not built yet'));
  }

  apple(): Promise<ProviderReply | undefined> {
    return Promise.reject(new Error('Not built yet'));
  }

  /** So that the next sign-in lets the user choose again. */
  async forget(): Promise<void> {}
}
