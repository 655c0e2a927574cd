// The sign-in pages of Google and Apple, as an app opens them in a popup.
import { randomUUID } from 'node:crypto';
import { unsignedToken } from '../backend/tokens.ts';
import { appleId, digitsOf, EMPLOYEE, googleId } from '../home/accounts.ts';
import { PEOPLE } from '../home/home.ts';
import { refuse, type Call, type Reply, type Service, type Surroundings } from '../service.ts';
import { html, json, page, type Markup } from './layout.ts';

interface Person {
  email: string;
  firstname: string;
  lastname: string;
}

/**
 * Lives as long as the service does, so a later sign-in sees what an earlier one left in
 * `appleIds`.
 */
interface State {
  /** Offered by both choosers. */
  people: Person[];
  /** By address: what each Apple ID shared with the app when it first signed in to it. */
  appleIds: Record<string, { email: string }>;
}

/**
 * One service for both hosts. The chooser's form sends its choice back to the same path with the
 * original query in hidden fields, so `handle` sees two requests for each sign-in: the first gets
 * the chooser, the second the answer for the app.
 */
export function providers(_: Surroundings): Service {
  const people = [...PEOPLE, EMPLOYEE].map(({ email, firstname, lastname }) => ({ email, firstname, lastname }));
  const state: State = { people, appleIds: {} };
  return {
    name: 'providers',
    hosts: ['accounts.google.com', 'appleid.apple.com'],
    state,
    handle(call) {
      const isApple = call.host === 'appleid.apple.com';
      if (call.path !== (isApple ? '/auth/authorize' : '/o/oauth2/v2/auth')) return refuse(404, { error: 'not_found' });
      const target = returnAddress(call.query.get('redirect_uri'));
      // Checked before anything is shown, because every later answer, even a cancellation, is sent
      // to `target`.
      if (!target || !call.query.get('client_id'))
        return refuse(400, { error: 'invalid_request', error_description: 'client_id and a redirect_uri on this machine are required' });
      // Three outcomes: undefined when cancelled, null when nobody was chosen yet, otherwise a
      // person. Only null shows the chooser, hence the strict comparison below.
      const person = call.query.has('cancel') ? undefined : chosen(call.query, state.people);
      if (person === null) return show('Choose an account', chooser(call.query, state, isApple));
      call.caller = person?.email;
      return isApple ? answerOfApple(call, target, person, state) : answerOfGoogle(call, target, person);
    },
  };
}

const show = (title: string, content: Markup): Reply => ({ type: 'text/html; charset=utf-8', body: page(title, content) });

/** The providers send people back only to addresses that were registered with them: here, to apps on this machine. */
function returnAddress(text: string | null): URL | undefined {
  // The `URL` constructor throws on text that it can't parse, so that is tested first.
  const url = text && URL.canParse(text) ? new URL(text) : undefined;
  return url && /^https?:$/.test(url.protocol) && /(^|\.)localhost$|^127\.0\.0\.1$/.test(url.hostname) ? url : undefined;
}

/** Null until somebody was chosen. */
function chosen(query: URLSearchParams, people: Person[]): Person | null {
  // A person's button also submits the e-mail field, often empty, so `person` has to win over
  // `email`.
  const email = (query.get('person') ?? query.get('email') ?? '').trim().toLowerCase();
  if (!email) return null;
  // The first word is the first name and the rest the last name: "Ada Mary Lovelace" gives "Ada"
  // and "Mary Lovelace". An empty name gives two empty texts.
  const [firstname = '', ...others] = (query.get('name') ?? '').trim().split(/\s+/);
  // The list is searched only for a pressed person button. A typed address keeps the typed name,
  // even if it belongs to somebody on the list.
  return (query.has('person') && people.find(person => person.email === email)) || { email, firstname, lastname: others.join(' ') };
}

function answerOfGoogle({ query }: Call, target: URL, person: Person | undefined): Reply {
  // The app's `state` goes back unchanged, also with an error, so that the app can match the
  // answer to its request.
  const answer = new URLSearchParams({ state: query.get('state') ?? '' });
  if (!person) answer.set('error', 'access_denied');
  else {
    // Trimmed because either name may be empty.
    const names = { name: `${person.firstname} ${person.lastname}`.trim(), given_name: person.firstname, family_name: person.lastname };
    answer.set(
      'id_token',
      identity(query, 'https://accounts.google.com', { sub: googleId(person.email), email: person.email, email_verified: true, ...names }),
    );
    answer.set('access_token', randomUUID());
    answer.set('token_type', 'Bearer');
    answer.set('expires_in', '3599');
  }
  // The answer travels in the fragment, which browsers don't send to a server: the app's page has
  // to read it in a script.
  target.hash = answer.toString();
  return show(
    'One moment …',
    html`<script>
      location.replace(${json(target.href)});
    </script>`,
  );
}

/** Name and address come as `user` only when somebody signs in to the app for the first time. */
function answerOfApple({ query }: Call, target: URL, person: Person | undefined, { appleIds }: State): Reply {
  const state = query.get('state') ?? '';
  // Apple's answer is a message to the window that opened the popup. Naming the origin of
  // `redirect_uri` makes the browser deliver it only if the opener has that origin.
  const send = (answer: object) => {
    const script = html`<script>
      opener?.postMessage(${json(answer)}, ${json(target.origin)});
      close();
    </script>`;
    return show('One moment …', script);
  };
  if (!person) return send({ error: 'popup_closed_by_user', state });

  const { firstname: firstName, lastname: lastName } = person;
  // Must be read before the next line, which creates the entry.
  const isNew = !(person.email in appleIds);
  // The first sign-in decides: `??=` keeps the address shared then, so ticking or leaving out
  // "hide" later changes nothing. The relay address is made from digits derived from the real one.
  const { email } = (appleIds[person.email] ??= { email: query.has('hide') ? `${digitsOf(person.email, 10)}@privaterelay.appleid.com` : person.email });
  // `sub` comes from the real address, so it doesn't depend on whether the address is hidden.
  const claims = { sub: appleId(person.email), email, email_verified: true, is_private_email: email !== person.email };
  const authorization = { id_token: identity(query, 'https://appleid.apple.com', claims), code: randomUUID(), state };
  return send(isNew ? { authorization, user: { name: { firstName, lastName }, email } } : { authorization });
}

function identity(query: URLSearchParams, issuer: string, claims: object): string {
  // Token times are in seconds, while `Date.now()` gives milliseconds.
  const now = Math.floor(Date.now() / 1000);
  // The token runs for an hour. `aud` and `nonce` repeat what the app sent, so that it can check
  // that the token is meant for it and for this request.
  return unsignedToken({ iss: issuer, aud: query.get('client_id'), iat: now, exp: now + 3600, ...claims, nonce: query.get('nonce') ?? undefined });
}

/** One form, so that "hide my e-mail" holds for whoever is chosen. Its first button is the one that the return key presses. */
const chooser = (query: URLSearchParams, { people }: State, isApple: boolean): Markup => html`
  <p>to sign in with ${isApple ? 'Apple' : 'Google'}</p>
  <form>
    ${Array.from(query, ([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)}
    <button class="default" tabindex="-1" aria-hidden="true"></button>
    ${isApple && html`<label class="check"><input type="checkbox" name="hide" /> Hide my e-mail</label>`}
    ${people.map(
      ({ email, firstname, lastname }) => html`
        <button class="person" name="person" value="${email}" formnovalidate>
          <i aria-hidden="true">${firstname.slice(0, 1)}</i>${firstname} ${lastname}<small>${email}</small>
        </button>
      `,
    )}
    <hr />
    <label>E-mail <input type="email" name="email" placeholder="Another address" required /></label>
    <label>Name <input name="name" autocomplete="off" /></label>
    <button class="main">Continue</button>
    <button name="cancel" formnovalidate>Cancel</button>
  </form>
`;
