// Interactive users: registration, password and sign-in; and the panels that they open.
import { randomBytes, randomInt } from 'node:crypto';
import type { Answers, Request } from '../table.ts';
import { signsIn, type PowerManage } from './powermanage.ts';
import { badField, badFields, Refusal, textOf, tryIt, type FieldError } from './reply.ts';
import type { Account, Panel, Server } from './state.ts';

const SHORTEST_CODE = 4;
const SHORTEST_PASSWORD = 8;

/**
 * 20 random bytes, so 40 hex digits. Used for users and for panel sessions alike.
 */
const newToken = () => randomBytes(20).toString('hex');

/**
 * Accounts are kept under the address in lower case, so any new lookup by address has to go
 * through here or do the same.
 */
const accountOf = (server: Server, email: string): Account | undefined => server.accounts[email.toLowerCase()];

/**
 * Registration and a forgotten password share one path: each mails an access code, and
 * `resetPasswordCompleteToTyco` trades the code for a password, a verified account and a user
 * token. With that token, `panelLogin` opens a session on a linked panel; without one, it takes
 * the panel's web name.
 */
export function accountAnswers(pm: PowerManage): Answers {
  const mailCode = (request: Request, account: Account, what: string) => {
    // The upper bound is exclusive, so the code runs from 100000 to 999999 and has six digits. It
    // replaces an earlier one, so only the latest mail works.
    account.accessCode = String(randomInt(100_000, 1_000_000));
    pm.surroundings.send({ from: request.host, to: account.email, text: `${what}: ${account.accessCode}`, code: account.accessCode });
    return { body: {} };
  };

  const signIn = (server: Server, { email }: Account) => {
    const token = newToken();
    // The token stands for the address. Earlier tokens stay, so several phones can be signed in at
    // once.
    server.userTokens[token] = email;
    return { body: { user_token: token } };
  };

  /** The panel that the signed-in user is linked to. */
  const ownPanel = (request: Request): { account: Account; panel: Panel; slot: number } => {
    const account = pm.userOf(request);
    if (account.status !== 'verified') throw new Refusal('ErrorAccountNotVerified');
    const panel = pm.panelOf(request, textOf(request.body, 'panel_serial'));
    // A user is linked to a panel when one of its slots carries the account's address. An unknown
    // panel counts as one without slots, so both cases end in the same refusal.
    const [slot] = Object.entries(panel?.slots ?? {}).find(([, { email }]) => email === account.email) ?? [];
    if (!panel || !slot) throw badField('panel_serial', 'incorrect');
    return { account, panel, slot: Number(slot) };
  };

  return {
    registInteractiveUser: request => {
      const email = textOf(request.body, 'email').toLowerCase();
      if (!/^\S+@\S+$/.test(email)) throw badField('email', 'incorrect');
      const { accounts } = pm.serverOf(request);
      // Somebody who registered but never set a password may register again and gets a new code;
      // any other status is refused.
      if (accounts[email] && accounts[email].status !== 'registered') throw new Refusal('UserAlreadyExists');
      // `??=` keeps the record of a repeated registration, with its failures.
      accounts[email] ??= { email, status: 'registered', password: '', accessCode: '', names: {}, failures: { count: 0, blockedUntil: 0 } };
      return mailCode(request, accounts[email], 'Your access code');
    },

    resetPasswordToTyco: request => {
      const account = accountOf(pm.serverOf(request), textOf(request.body, 'email'));
      if (!account) throw new Refusal('UserNotFound');
      if (account.status === 'suspended') throw new Refusal('UserIsSuspended');
      // The block that failed sign-ins cause holds back the mail as well.
      if (pm.now() < account.failures.blockedUntil) throw new Refusal('UserTemporaryBlocked');
      return mailCode(request, account, 'Your code for a new password');
    },

    resetPasswordCompleteToTyco: request => {
      const server = pm.serverOf(request);
      const [code, password] = [textOf(request.body, 'reset_password_code'), textOf(request.body, 'new_password')];
      // The request names no address, so the code alone finds the account. Accounts without a
      // pending code are skipped.
      const account = Object.values(server.accounts).find(({ accessCode, status }) => accessCode && accessCode === code && status !== 'suspended');
      // Collected first, so that the app hears of a wrong code and a poor password in one answer.
      const errors: FieldError[] = [];
      if (!account) errors.push({ key: 'reset_password_code', value: 'incorrect' });
      // Length comes first, then the mix: a letter and something else are both needed. "abcdefgh"
      // is too simple, "abcdefg1" passes.
      if (password.length < SHORTEST_PASSWORD) errors.push({ key: 'new_password', value: `minLength:${SHORTEST_PASSWORD}` });
      else if (!/[a-z]/i.test(password) || !/[^a-z]/i.test(password)) errors.push({ key: 'new_password', value: 'tooSimple' });
      if (errors.length) throw badFields(...errors);
      // Clearing the code makes it work only once. The account exists here, since a missing one
      // has led to a refusal above.
      Object.assign(account!, { status: 'verified', password, accessCode: '' });
      return signIn(server, account!);
    },

    authenticateToTyco: request => {
      const server = pm.serverOf(request);
      const account = accountOf(server, textOf(request.body, 'email'));
      // The same refusal as for a wrong password, so the answer doesn't tell whether the address
      // is known.
      if (!account) throw new Refusal('WrongCombination');
      if (account.status === 'suspended') throw new Refusal('UserIsSuspended');
      // An account that has no password yet can't sign in, whatever was sent.
      const isRight = !!account.password && account.password === textOf(request.body, 'password');
      tryIt(account.failures, pm.now(), isRight, { wrong: 'WrongCombination', blocked: 'UserTemporaryBlocked' });
      return signIn(server, account);
    },

    logoutFromTyco: request => {
      const { userTokens, sessions } = pm.serverOf(request);
      const [user, session] = [request.headers['user-token'] ?? '', request.headers['session-token'] ?? ''];
      // One known token is enough; both are then removed.
      if (!userTokens[user] && !sessions[session]) throw new Refusal('SessionTokenNotFound');
      delete userTokens[user];
      delete sessions[session];
      return { body: {} };
    },

    panelLogin: request => {
      const code = textOf(request.body, 'user_code');
      // A signed-in user names the panel by its serial and must be linked to it; others give its
      // web name.
      const own = signsIn(request) ? ownPanel(request) : undefined;
      const panel = own?.panel ?? pm.panelOf(request, textOf(request.body, 'panel_web_name'));
      if (!panel) throw new Refusal('UnknownWebNameError');
      // Stands before `tryIt`, so a code that is too short isn't passed on as a failed try.
      if (code.length < SHORTEST_CODE) throw badField('user_code', `minLength:${SHORTEST_CODE}`);
      const [slot] = Object.entries(panel.slots).find(([, { userCode }]) => userCode === code) ?? [];
      // Failures count per panel here, not per account, so all who try codes on it share them.
      tryIt(panel.failures, pm.now(), slot !== undefined, { wrong: 'WrongUserCode', blocked: 'LoginTemporaryBlocked' });
      const token = newToken();
      // A linked user's session gets their own slot; otherwise it gets the slot whose code
      // matched, and no address.
      pm.serverOf(request).sessions[token] = { panel: panel.serial, slot: own?.slot ?? Number(slot), email: own?.account.email ?? null };
      return { body: { session_token: token } };
    },

    getPanelsTyco: request => {
      const { email, names } = pm.userOf(request);
      const own = Object.values(pm.state.panels).filter(
        ({ serial, slots }) => pm.panelOf(request, serial) && Object.values(slots).some(slot => slot.email === email),
      );
      // Names belong to the account, so two users can call the same panel differently; the serial
      // stands in until one is set.
      return { body: own.map(({ serial }) => ({ panel_serial: serial, alias: names[serial] ?? serial })) };
    },

    UpdatePanelNameTyco: request => {
      const { account, panel } = ownPanel(request);
      account.names[panel.serial] = textOf(request.body, 'alias');
      return { body: {} };
    },
  };
}
