import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { localClouds, outsideAddress } from '#platform/local-clouds';
import { SETTINGS } from '#platform/settings';
import { identityOf } from './identity-token.ts';

/** What Google or Apple says of the account that was chosen. */
export interface ProviderReply {
  idToken: string;
  accessToken?: string;
  /** The account's id at the provider. */
  sub?: string;
  email?: string;
  /** Apple tells it only the first time. */
  fullName?: { givenName?: string; middleName?: string; familyName?: string; namePrefix?: string; nameSuffix?: string };
}

/** The providers' own account choosers: the plugin on phones, a window in browsers. Undefined when it was closed. */
@Injectable({ providedIn: 'root' })
export class ProviderSignIn {
  google(): Promise<ProviderReply | undefined> {
    if (Capacitor.isNativePlatform()) return plugin().then(({ google }) => google());
    const query = { response_type: 'id_token token', scope: 'openid email profile', prompt: 'select_account', nonce: crypto.randomUUID() };
    return chooseInWindow('https://accounts.google.com/o/oauth2/v2/auth', query);
  }

  apple(): Promise<ProviderReply | undefined> {
    if (Capacitor.isNativePlatform()) return plugin().then(({ apple }) => apple());
    const query = { response_type: 'code id_token', scope: 'name email', response_mode: 'web_message' };
    return chooseInWindow('https://appleid.apple.com/auth/authorize', query);
  }

  /** So that the next sign-in lets the user choose again. */
  async forget(): Promise<void> {
    if (Capacitor.isNativePlatform()) await (await plugin()).forget();
  }
}

const plugin = () => import('./provider-plugin.ts');

/** What comes back from either provider: Google's as the fragment of an address, Apple's as an object. */
interface Answer {
  state?: string;
  error?: string;
  idToken?: string;
  accessToken?: string;
  name?: { firstName?: string; lastName?: string };
}

/** How long an answer may still be on its way when its window has closed. */
const GRACE = 1000;

async function chooseInWindow(address: string, query: Record<string, string>): Promise<ProviderReply | undefined> {
  // At once: a window that opens later than the tap is blocked.
  const chooser = open('', 'provider-sign-in', 'width=480,height=640');
  if (!chooser) throw new Error('The browser blocked the window');
  const state = crypto.randomUUID();
  const answer = answerTo(state, chooser, address);
  await localClouds();
  const target = { client_id: SETTINGS.firebaseConfig.webClientId, redirect_uri: new URL('assets/provider.html', document.baseURI).href, state };
  chooser.location.href = `${outsideAddress(address)}?${new URLSearchParams({ ...target, ...query })}`;
  const { error, idToken, accessToken, name } = await answer;
  chooser.close();
  if (error === 'closed' || error === 'access_denied' || error === 'popup_closed_by_user') return undefined;
  if (!idToken) throw new Error(`The provider refused: ${error ?? 'no token'}`);
  const { sub, email, nonce } = identityOf(idToken);
  if (query['nonce'] && nonce !== query['nonce']) throw new Error('The token was made for another sign-in');
  return {
    idToken,
    ...(accessToken && { accessToken }),
    ...(sub && { sub }),
    ...(email && { email }),
    ...(name && { fullName: { givenName: name.firstName ?? '', familyName: name.lastName ?? '' } }),
  };
}

/** Google returns to assets/provider.html, which passes its answer on; Apple's own page sends a message. */
function answerTo(state: string, chooser: Window, address: string): Promise<Answer> {
  const channel = new BroadcastChannel('provider-sign-in');
  const over = new AbortController();
  return new Promise<Answer>(resolve => {
    const take = (answer: Answer) => answer.state === state && resolve(answer);
    channel.onmessage = ({ data }) => take(ofFragment(String(data)));
    const fromApple = ({ origin, data }: MessageEvent) => origin === new URL(outsideAddress(address)).origin && take(ofMessage(data));
    addEventListener('message', fromApple, { signal: over.signal });
    // A provider's page may cut the window off from ours, so that it seems closed; as long as it is open, it has the focus.
    const watch = setInterval(() => {
      if (chooser.closed && document.hasFocus()) setTimeout(() => resolve({ error: 'closed' }), GRACE);
    }, 300);
    over.signal.addEventListener('abort', () => clearInterval(watch));
  }).finally(() => {
    over.abort();
    channel.close();
  });
}

function ofFragment(text: string): Answer {
  const { state, error, id_token, access_token } = Object.fromEntries(new URLSearchParams(text));
  return { ...(state && { state }), ...(error && { error }), ...(id_token && { idToken: id_token }), ...(access_token && { accessToken: access_token }) };
}

interface AppleMessage {
  state?: string;
  error?: string;
  authorization?: { state?: string; id_token?: string };
  user?: { name?: { firstName?: string; lastName?: string } };
}

function ofMessage(data: unknown): Answer {
  const message = (typeof data === 'string' ? JSON.parse(data) : data) as AppleMessage & { data?: AppleMessage };
  const { state, error, authorization, user } = message.data ?? message;
  const own = authorization?.state ?? state;
  return {
    ...(own && { state: own }),
    ...(error && { error }),
    ...(authorization?.id_token && { idToken: authorization.id_token }),
    ...(user?.name && { name: user.name }),
  };
}
