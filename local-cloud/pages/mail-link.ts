// The page behind the links in the backend's mails: a new password, or the confirmation of an address.
import type { ServerResponse } from 'node:http';
import type { Auth } from '../backend/auth.ts';
import { AuthError } from '../backend/accounts.ts';
import { html, page, type Markup } from './layout.ts';

export const MAIL_LINK = '/emulator/action';

/**
 * `form` is undefined when the link is merely opened and holds the fields once the page was
 * posted. The forms name no action, so they post to the same address and the code in the query
 * comes along again.
 */
export function answerMailLink(auth: Auth, response: ServerResponse, query: URLSearchParams, form: URLSearchParams | undefined): void {
  const show = (title: string, content: Markup, status = 200) =>
    void response.writeHead(status, { 'Content-Type': 'text/html; charset=utf-8' }).end(page(title, content));
  const code = query.get('oobCode') ?? '';
  try {
    // An `AuthError` thrown here or by `redeem` ends in the page about an invalid link.
    const { requestType, email, newEmail } = auth.codeOf(code);
    if (requestType !== 'PASSWORD_RESET') {
      // Opening the link only shows a button; the code is redeemed by the post.
      if (!form)
        return show(
          'Confirm your address',
          html`<p>${newEmail ?? email}</p>
            <form method="post"><button class="main">Confirm</button></form>`,
        );
      auth.redeem(code);
      return show('Your address is confirmed', html`<p>You can go on in the app.</p>`);
    }
    const [password, again] = [form?.get('password') ?? '', form?.get('again') ?? ''];
    // Undefined without a form, a text for a mistake, false when all is well. "abc" gets the first
    // message whatever the repetition; "abcdef" with "abcdeg" gets the second.
    const mistake = form && (password.length < 6 ? 'Use at least 6 characters.' : password !== again && 'The two passwords differ.');
    // A mistake returns before `redeem`, so the same link can be tried again.
    if (!form || mistake) return show('Set a new password', newPasswordForm(email, mistake), mistake ? 400 : 200);
    auth.redeem(code, password);
    show('Your password is changed', html`<p>You can now sign in to the app with your new password.</p>`);
  } catch (error) {
    // Other errors are no matter of the link and go on to the caller.
    if (!(error instanceof AuthError)) throw error;
    show('This link is no longer valid', html`<p>It was used before, or a newer one was sent. Ask for another mail in the app.</p>`, 400);
  }
}

/**
 * The hidden address field lets password managers store the new password under the right account.
 */
const newPasswordForm = (email: string, mistake: string | false | undefined): Markup => html`
  <p>for ${email}</p>
  <form method="post">
    <input type="email" name="username" autocomplete="username" value="${email}" readonly hidden />
    <label>New password <input type="password" name="password" autocomplete="new-password" required autofocus /></label>
    <label>Repeat the password <input type="password" name="again" autocomplete="new-password" required /></label>
    ${mistake && html`<span role="alert">${mistake}</span>`}
    <button class="main">Save</button>
  </form>
`;
