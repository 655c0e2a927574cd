// Google's and Apple's account choosers of the phone. Loaded when somebody signs in with one of them.
import { SocialLogin, type InitializeOptions } from '@capgo/capacitor-social-login';
import { Capacitor } from '@capacitor/core';
import { SETTINGS } from '#platform/settings';
import { identityOf } from './identity-token.ts';
import type { ProviderReply } from './provider-sign-in.ts';

const { webClientId, iosClientId } = SETTINGS.firebaseConfig;
const isIos = Capacitor.getPlatform() === 'ios';
/**
 * Without an iOS client id its two keys are left out, and Apple is set up only on iOS.
 */
const options: InitializeOptions = {
  google: { webClientId, ...(iosClientId && { iOSClientId: iosClientId, iOSServerClientId: webClientId }) },
  ...(isIos && { apple: {} }),
};
let begun: Promise<void> | undefined;

function begin(): Promise<void> {
  // The promise itself is kept, so calls at the same time share one initialisation. A failure
  // reaches those callers but clears `begun`, so that the next call tries again.
  return (begun ??= SocialLogin.initialize(options).catch(error => {
    begun = undefined;
    throw error;
  }));
}

export async function google(): Promise<ProviderReply | undefined> {
  await forget(); // or the last account is taken again without a question
  const result = await unlessClosed(SocialLogin.login({ provider: 'google', options: { forcePrompt: true } }).then(login => login.result));
  if (!result) return undefined;
  // Must come first: only the online form of the result has the fields read below.
  if (result.responseType !== 'online' || !result.idToken) throw new Error('Google sent no ID token');
  const { idToken, accessToken, profile } = result;
  return { idToken, ...(accessToken && { accessToken: accessToken.token }), ...(profile.email && { email: profile.email }) };
}

export async function apple(): Promise<ProviderReply | undefined> {
  await begin();
  const result = await unlessClosed(SocialLogin.login({ provider: 'apple', options: { scopes: ['name', 'email'] } }).then(login => login.result));
  if (!result) return undefined;
  if (!result.idToken) throw new Error('Apple sent no ID token');
  // Either name may be missing: one is enough for a `fullName`, with the other as an empty string.
  // Without both, the key is left out.
  const { givenName, familyName } = result.profile;
  // The plugin tells the address only the first time, its token always.
  const { sub, email = result.profile.email } = identityOf(result.idToken);
  return {
    idToken: result.idToken,
    ...(sub && { sub }),
    ...(email && { email }),
    ...((givenName || familyName) && { fullName: { givenName: givenName ?? '', familyName: familyName ?? '' } }),
  };
}

/** Fails quietly when nobody had signed in. */
export async function forget(): Promise<void> {
  // Logging out needs the initialised plugin. A failure here isn't swallowed, unlike one of the
  // logout, so it also ends `google`.
  await begin();
  await SocialLogin.logout({ provider: 'google' }).catch(() => undefined);
}

/**
 * Turns only the plugin's code for a closed chooser into `undefined`; every other failure goes on
 * to the caller.
 */
async function unlessClosed<T>(login: Promise<T>): Promise<T | undefined> {
  try {
    return await login;
  } catch (error) {
    if ((error as { code?: unknown }).code === 'USER_CANCELLED') return undefined;
    throw error;
  }
}
