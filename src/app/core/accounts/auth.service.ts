import { Injectable, inject } from '@angular/core';
import { first, type Observable } from 'rxjs';
import { BackendAuth, type BackendUser, type IdToken } from '#platform/network/backend-auth';
import { Documents, type Answer } from '#platform/network/documents';
import { Http } from '#platform/network/http';
import { ProviderSignIn, type ProviderReply } from '#platform/network/provider-sign-in';
import { SETTINGS } from '#platform/settings';
import { AppLog } from '#core/records/app-log';
import { LoginProvider, type AccountRecord } from '#core/records/records';

const ACCOUNTS = 'Authentications_v2';

/** What the backend knows of an e-mail address. No `data`: nobody has an account with it. */
export interface LoginData {
  data?: { provider?: LoginProvider[]; isEmployee?: boolean };
}

/** The product's account: signing in to the backend, and the account's record. It shows nothing; pages tell the user. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly auth = inject(BackendAuth);
  private readonly documents = inject(Documents);
  private readonly http = inject(Http);
  private readonly log = inject(AppLog);
  private readonly plugins = inject(ProviderSignIn);

  /** The signed-in user or null, now and after each change. */
  readonly authStateCheck = this.auth.user$;

  currentUser(): Promise<BackendUser | null> {
    return this.auth.currentUser();
  }

  /** Undefined when nobody is signed in. */
  async signedInIdToken(): Promise<string | undefined> {
    return (await this.auth.idToken())?.token;
  }

  /** How the present sign-in was made: a `LoginProvider`. */
  async signInProvider(): Promise<string | null> {
    return (await this.auth.idToken())?.signInProvider ?? null;
  }

  /** With the newest claims. */
  freshIdToken(): Promise<IdToken | null> {
    return this.auth.idToken(true);
  }

  firebaseAuth(email: string, password: string): Promise<BackendUser> {
    return this.auth.signIn(email, password);
  }

  registToFirebaseWithEmail(email: string, password: string): Promise<BackendUser> {
    return this.auth.register(email, password);
  }

  /** Lets the user choose a Google account. Nothing when the choice was closed. Nobody is signed in by it yet. */
  async signInWithGoogle(): Promise<ProviderReply | undefined> {
    try {
      const reply = await this.plugins.google();
      if (!reply) void this.log.add('GOOGLE_MODAL_CLOSED_WITHOUT_ACTION: 12501');
      return reply;
    } catch (error) {
      void this.log.add(`GOOGLE_LOGIN_ERROR: ${(error as Error).message}`, error, 'error');
      throw error;
    }
  }

  /** As with Google. */
  signInWithApple(): Promise<ProviderReply | undefined> {
    return this.plugins.apple();
  }

  onGoogleLoginSuccess(idToken: string, accessToken?: string): Promise<BackendUser> {
    return this.auth.signInWithProvider(LoginProvider.GOOGLE, idToken, accessToken);
  }

  onAppleLoginSuccess(identityToken: string, accessToken?: string): Promise<BackendUser> {
    return this.auth.signInWithProvider(LoginProvider.APPLE, identityToken, accessToken);
  }

  linkEmailByProviderToAccount(provider: LoginProvider, { idToken, accessToken }: ProviderReply): Promise<BackendUser> {
    return this.auth.link(provider, idToken, accessToken);
  }

  /** All ways in which the signed-in user can sign in, as the backend told at the last sign-in or change. */
  async getAssignedProviders(): Promise<string[]> {
    return (await this.auth.currentUser())?.providerData.map(({ providerId }) => providerId) ?? [];
  }

  /** Ends the sign-in that is left from an earlier start of the app, as soon as the backend is next needed. */
  leave(): void {
    this.auth.leave();
  }

  async logoutUser(): Promise<void> {
    await this.plugins.forget().catch(() => undefined);
    await this.auth.signOut();
  }

  // ── The account's record ──

  /**
   * The record of an address, as the backend holds it now; fails without a connection. With a uid only that person's: a deleted
   * account may have left its record behind.
   */
  async getUserFromDbByEmail_v2(email: string, uid?: string): Promise<AccountRecord | undefined> {
    const records = await this.documents.find<AccountRecord>(ACCOUNTS, { where: [['email', '==', email]] });
    const record = records.find(record => !uid || record.uid === uid);
    return record && withoutId(record);
  }

  /** The same, again after each change. */
  watchUser(email: string): Observable<Answer<AccountRecord>> {
    return this.documents.live<AccountRecord>(ACCOUNTS, { where: [['email', '==', email]] });
  }

  /** Tells once, as soon as the backend can be asked for the record of an address. */
  whenReachable(email: string): Observable<unknown> {
    return this.watchUser(email).pipe(first(({ isCurrent }) => isCurrent));
  }

  /** Writes a record that doesn't exist yet; an existing one stays as it is and comes back. */
  async addUserToDb_v2(record: AccountRecord): Promise<AccountRecord> {
    let kept = record;
    await this.documents.change<AccountRecord>(ACCOUNTS, record.uid, current => {
      kept = current ?? record;
      return current ? undefined : record;
    });
    return kept;
  }

  /** Changes these fields alone, so that what another phone changed stays. Returns the whole record. */
  async updateUserInDb_v2(uid: string, fields: Partial<AccountRecord>): Promise<AccountRecord> {
    let changed: AccountRecord | undefined;
    await this.documents.change<AccountRecord>(ACCOUNTS, uid, current => {
      if (!current) throw new Error('The account has no record');
      return (changed = { ...current, ...fields });
    });
    return changed!;
  }

  // ── The account's cloud functions ──

  async checkLoginData(email: string): Promise<LoginData> {
    return ((await this.call('getLoginData', { email, action: 'LOGIN_DATA' })) ?? {}) as LoginData;
  }

  /** True when the mail went out. */
  async sendGridResetPw(email: string): Promise<boolean> {
    const reply = (await this.call('passwordReminder', { email, appName: this.log.appData?.name ?? '' })) as { message?: string } | undefined;
    return reply?.message?.includes('created') ?? false;
  }

  /** They reach the ID token with the next fresh one. */
  async setWebAuthClaim(uid: string, claims: Record<string, unknown>): Promise<void> {
    await this.call('webAuthClaim', { uid, claims }, await this.signedInIdToken());
  }

  /** The signed-in user's own account. A new ID token is fetched before: it outlives the account, so that its records can be deleted afterwards. */
  async deleteUser(uid: string): Promise<void> {
    await this.call('deleteUser', { uid }, (await this.freshIdToken())?.token);
  }

  private call(name: string, body: object, idToken?: string): Promise<unknown> {
    const headers: Record<string, string> = { 'Content-Type': 'application/json', ...(idToken && { Authorization: `Bearer ${idToken}` }) };
    return this.http.send({ method: 'POST', address: SETTINGS.stripeFunctionsUrl + name, headers, body: { json: body } });
  }
}

/** The store's own id is the uid; it isn't part of the record. */
function withoutId({ id: _, ...record }: AccountRecord & { id: string }): AccountRecord {
  return record;
}
