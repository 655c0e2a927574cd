import { Injectable, Injector, inject } from '@angular/core';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';
import { EncryptionService } from './encryption.service.ts';
import { failureText } from './failure-text.ts';
import type { AccountRecord } from './records.ts';

/** A PowerManage server. */
export interface Server {
  url: string;
  apiVersion: number;
}

/** `refused`: the vendor doesn't take the stored password, and asking again wouldn't help. */
export type SignInFailure = 'no-password' | 'refused' | 'too-many-requests' | 'failed';
export type SignedIn = { token: string } | { failure: SignInFailure; error?: unknown };

/**
 * Signs in to the vendors' clouds without asking, with the passwords in the account's record, and stores the tokens. Calls
 * for the same cloud at the same time share one sign-in. It shows nothing.
 */
@Injectable({ providedIn: 'root' })
export class VendorSignIn {
  private readonly encryption = inject(EncryptionService);
  private readonly injector = inject(Injector);
  private readonly store = inject(Store);
  private readonly running = new Map<string, Promise<SignedIn>>();
  private storing: Promise<unknown> = Promise.resolve();

  crow(user: AccountRecord): Promise<SignedIn> {
    return this.once(`crow ${user.uid}`, async () => {
      const password = await this.encryption.decrypt(user.crowPassword);
      if (!password) return { failure: 'no-password' };
      const sdk = await this.sdk();
      const reply = await sdk.authCrow({
        body: { username: user.email, password, grant_type: 'password', client_id: SETTINGS.clientId, client_secret: SETTINGS.clientSecret },
      });
      const { access_token: token } = (reply ?? {}) as { access_token?: string };
      if (!token || !(await this.isStillHere(user))) return { failure: 'failed' };
      await this.store.set('access_token', token);
      return { token };
    });
  }

  /** Each server has accounts and tokens of its own. */
  powerManage(user: AccountRecord, { url, apiVersion }: Server): Promise<SignedIn> {
    return this.once(`tyco ${url} ${user.uid}`, async () => {
      const password = await this.encryption.decrypt(user.tycoPassword);
      if (!password) return { failure: 'no-password' };
      const sdk = await this.sdk();
      const reply = await sdk.authTyco({ url, apiVersion, body: { email: user.email, password, app_id: 'xxxxxx' } });
      const { user_token: token } = (reply ?? {}) as { user_token?: string };
      if (!token || !(await this.isStillHere(user))) return { failure: 'failed' };
      await this.storeUserToken(url, token);
      return { token };
    });
  }

  hub(user: AccountRecord): Promise<SignedIn> {
    return this.once(`hub ${user.uid}`, async () => {
      if (!user.ajaxPassword) return { failure: 'no-password' };
      const sdk = await this.sdk();
      const reply = await sdk.authAjax({ body: { email: user.email, pw: user.ajaxPassword } });
      const { sessionToken: token, refreshToken, userId } = (reply ?? {}) as { sessionToken?: string; refreshToken?: string; userId?: string };
      if (!token || !refreshToken || !userId || !(await this.isStillHere(user))) return { failure: 'failed' };
      await this.store.write({ ajaxToken: token, ajaxRefreshToken: refreshToken, ajaxUID: userId });
      return { token };
    });
  }

  /** The user token of a PowerManage server, if there is one. */
  async userTokenOf(url: string): Promise<string | undefined> {
    return (await this.store.get('userTokens'))?.[url.toLowerCase()];
  }

  /** One after the other: two servers may answer at the same time. */
  storeUserToken(url: string, token: string): Promise<void> {
    const done = this.storing.then(async () => this.store.set('userTokens', { ...(await this.store.get('userTokens')), [url.toLowerCase()]: token }));
    this.storing = done.catch(() => undefined);
    return done;
  }

  /** Nobody gets the tokens of the person who used the phone before. */
  private async isStillHere(user: AccountRecord): Promise<boolean> {
    return (await this.store.get('user'))?.uid === user.uid;
  }

  private once(account: string, signIn: () => Promise<SignedIn>): Promise<SignedIn> {
    const running =
      this.running.get(account) ??
      signIn()
        .catch((error: unknown): SignedIn => ({ failure: reasonOf(error), error }))
        .finally(() => this.running.delete(account));
    this.running.set(account, running);
    return running;
  }

  private async sdk() {
    const { SdkService } = await import('#sdk/sdk.service');
    return this.injector.get(SdkService);
  }
}

function reasonOf(error: unknown): SignInFailure {
  const text = failureText(error);
  if (text.includes('requests per minute') && text.includes('exceeded')) return 'too-many-requests';
  const { status } = error as { status?: number };
  return status === 400 || status === 401 || status === 420 ? 'refused' : 'failed';
}
