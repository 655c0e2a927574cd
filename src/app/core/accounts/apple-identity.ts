import { Injectable, inject } from '@angular/core';
import type { ProviderReply } from '#platform/network/provider-sign-in';
import { Store } from '#platform/store';
import type { AppleAuthData } from '#core/records/stored-values';

/** Apple tells the name, and sometimes the address, only the first time. So the phone keeps them. */
@Injectable({ providedIn: 'root' })
export class AppleIdentity {
  private readonly store = inject(Store);

  /** What is known of the Apple ID that has just been chosen; never what another one told. */
  async of({ sub, email, fullName }: ProviderReply): Promise<Partial<AppleAuthData>> {
    const stored = await this.store.get('appleAuthData');
    const isSame = stored?.sub ? stored.sub === sub : !!email && stored?.email === email;
    const address = email ?? (isSame ? stored?.email : undefined);
    if (!address) return {};
    const data = { ...(isSame && stored), ...(sub && { sub }), email: address, ...(fullName && { fullName }) };
    await this.store.set('appleAuthData', data);
    return data;
  }
}
