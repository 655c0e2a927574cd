import { Injectable } from '@angular/core';
import { Observable, defer, map, switchMap } from 'rxjs';
import { localClouds } from '#platform/local-clouds';
import { forgetCookies } from './cookies.ts';
import type { User } from './firebase-auth.ts';

export interface BackendUser {
  uid: string;
  email: string | null;
  displayName: string | null;
  providerData: { providerId: string; email: string | null }[];
}

export interface IdToken {
  token: string;
  signInProvider: string | null;
  claims: Record<string, unknown>;
}

const importSdk = () => localClouds().then(() => import('./firebase-auth.ts'));
type Sdk = Awaited<ReturnType<typeof importSdk>>;

const toUser = (user: User): BackendUser => ({
  uid: user.uid,
  email: user.email,
  displayName: user.displayName,
  providerData: user.providerData.map(({ providerId, email }) => ({ providerId, email })),
});

/** Who is signed in to the product's backend. Failures carry the backend's `code`, like "auth/network-request-failed". */
@Injectable({ providedIn: 'root' })
export class BackendAuth {
  /** The signed-in user or null, at once and at each sign-in and sign-out. */
  readonly user$: Observable<BackendUser | null> = defer(() => this.load()).pipe(
    switchMap(({ auth, onAuthStateChanged }) => {
      return new Observable<User | null>(observer =>
        onAuthStateChanged(
          auth,
          user => observer.next(user),
          error => observer.error(error),
        ),
      );
    }),
    map(user => user && toUser(user)),
  );

  private leaving?: Promise<void> | undefined;
  private mustLeave = false;

  /** The SDK is heavy, and nobody waits for it: whatever needs it first signs out before. */
  leave(): void {
    this.mustLeave = true;
  }

  private async load(): Promise<Sdk> {
    const sdk = await importSdk();
    if (this.mustLeave) {
      this.mustLeave = false;
      this.leaving = sdk.signOut(sdk.auth);
    }
    await this.leaving;
    return sdk;
  }

  async currentUser(): Promise<BackendUser | null> {
    const { auth } = await this.load();
    await auth.authStateReady();
    return auth.currentUser && toUser(auth.currentUser);
  }

  /** Null when nobody is signed in. `fresh` asks the backend for a new one, with the newest claims. */
  async idToken(fresh = false): Promise<IdToken | null> {
    const { auth } = await this.load();
    await auth.authStateReady();
    const result = await auth.currentUser?.getIdTokenResult(fresh);
    return result ? { token: result.token, signInProvider: result.signInProvider, claims: result.claims } : null;
  }

  /** For requests that go without the SDK: who is signed in, and what gets the next ID token. */
  async refreshToken(): Promise<{ uid: string; refreshToken: string }> {
    const { auth } = await this.load();
    if (!auth.currentUser) throw new Error('Nobody is signed in');
    return auth.currentUser;
  }

  async signIn(email: string, password: string): Promise<BackendUser> {
    const { auth, signInWithEmailAndPassword } = await this.load();
    await forgetCookies();
    return toUser((await signInWithEmailAndPassword(auth, email, password)).user);
  }

  async register(email: string, password: string): Promise<BackendUser> {
    const { auth, createUserWithEmailAndPassword } = await this.load();
    await forgetCookies();
    return toUser((await createUserWithEmailAndPassword(auth, email, password)).user);
  }

  async signInWithProvider(provider: string, idToken: string, accessToken?: string): Promise<BackendUser> {
    const { auth, credentialOf, signInWithCredential } = await this.load();
    await forgetCookies();
    return toUser((await signInWithCredential(auth, credentialOf(provider, idToken, accessToken))).user);
  }

  /** The signed-in user can also sign in with that provider from now on. */
  async link(provider: string, idToken: string, accessToken?: string): Promise<BackendUser> {
    const { auth, credentialOf, linkWithCredential } = await this.load();
    if (!auth.currentUser) throw new Error('Nobody is signed in');
    return toUser((await linkWithCredential(auth.currentUser, credentialOf(provider, idToken, accessToken))).user);
  }

  async changePassword(password: string): Promise<void> {
    const { auth, updatePassword } = await this.load();
    if (!auth.currentUser) throw new Error('Nobody is signed in');
    await updatePassword(auth.currentUser, password);
  }

  async signOut(): Promise<void> {
    const { auth, signOut } = await this.load();
    await signOut(auth);
  }
}
