// Accounts of the hub cloud: registration, codes, passwords and sessions.
import { randomBytes, randomInt, randomUUID } from 'node:crypto';
import type { Answers, Request } from '../table.ts';
import { notFound, Refusal, type Body, type HubCloud } from './hub-cloud.ts';
import type { Account } from './state.ts';

/**
 * Passwords arrive as 64 hex digits in lower case. Capitals fail, which matters because digests
 * are later compared as plain text.
 */
const HEX_DIGEST = /^[0-9a-f]{64}$/;
/**
 * A plus and 7 to 15 digits, the first not zero: +1234567 passes, +123456 is too short.
 */
const PHONE = /^\+[1-9]\d{6,14}$/;
/** Requests under way with the session that was just renewed still succeed. */
const OLD_SESSION_MS = 60_000;

/**
 * A session token and a refresh token are made as a pair. They live in separate maps of the shared
 * state, so whatever ends a login for good has to clear both.
 */
export function accounts(cloud: HubCloud): Answers {
  const { state } = cloud;

  // The address decides the role. One login may exist once as PRO and once as USER, since find
  // looks within a single role.
  const roleOf = ({ path }: Request): Account['role'] => (path.startsWith('/api/pro') ? 'PRO' : 'USER');

  // The wanted text is put in lower case but the stored login isn't, so logins must be stored in
  // lower case, as addUserToAjax does. An empty or missing value matches no account.
  const find = (loginOrPhone: unknown, role: Account['role']): Account | undefined => {
    const wanted = String(loginOrPhone ?? '').toLowerCase();
    return Object.values(state.accounts).find(account => wanted && account.role === role && [account.login, account.phone].includes(wanted));
  };

  // Sends the codes but doesn't store them: the caller must put the result in codes or resetCodes,
  // or it can't be confirmed. The phone is a separate argument because a new number gets its code
  // before it belongs to the account.
  const sendCodes = ({ login }: Account, phone: string): { phone: string; email: string } => {
    const codes = { phone: newCode(), email: newCode() };
    cloud.sendCode(phone, codes.phone);
    cloud.sendCode(login, codes.email);
    return codes;
  };

  // With sessionMinutes at 15, the session expires 900,000 ms from now. The refresh token has no
  // expiry of its own and remembers its session, so that a renewal can cut that one short.
  const openSession = (userId: string) => {
    const sessionToken = randomBytes(24).toString('hex');
    const refreshToken = randomBytes(24).toString('hex');
    state.sessions[sessionToken] = { userId, expires: cloud.now() + state.settings.sessionMinutes * 60_000 };
    state.refreshTokens[refreshToken] = { userId, sessionToken };
    return { sessionToken, refreshToken, userId };
  };

  return {
    loginToAjax: request => {
      const { login, passwordHash, userRole } = request.body as Body;
      const account = find(login, userRole === 'PRO' ? 'PRO' : 'USER');
      // An unknown login and a wrong password get the same answer.
      if (!account || account.passwordHash !== passwordHash) throw new Refusal(401, 'Wrong login or password');
      if (!account.confirmed) throw new Refusal(403, 'Account is not confirmed');
      return { body: openSession(account.id) };
    },

    refreshToken: request => {
      const { userId, refreshToken } = request.body as { userId: string; refreshToken: string };
      const known = state.refreshTokens[refreshToken];
      if (!known || known.userId !== userId || !state.accounts[userId]) throw new Refusal(401, 'User is not authorized');
      // A refresh token works once; sending it again gets a 401.
      delete state.refreshTokens[refreshToken];
      const old = state.sessions[known.sessionToken];
      // The minimum can only shorten: a session with ten minutes left gets 60 seconds, one with
      // ten seconds left keeps ten.
      if (old) old.expires = Math.min(old.expires, cloud.now() + OLD_SESSION_MS);
      return { body: openSession(userId) };
    },

    addUserToAjax: request => {
      const { login, passwordHash, phone, firstName, lastName } = request.body as Record<string, string>;
      const role = roleOf(request);
      if (!login?.includes('@') || !HEX_DIGEST.test(passwordHash ?? '')) throw new Refusal(400, 'Validation error');
      if (!PHONE.test(phone ?? '')) throw new Refusal(400, `Phone number ${phone} failed phone format`);
      // Only confirmed accounts stand in the way, so a registration that was never finished can be
      // started again.
      if ([find(login, role), find(phone, role)].some(account => account?.confirmed)) throw new Refusal(409, 'Overlaps with validated account credentials');
      // A repeated registration keeps the id of the unconfirmed account with this login and
      // overwrites its data, including the password and the codes.
      const id = find(login, role)?.id ?? randomUUID();
      const account: Account = {
        id,
        login: login.toLowerCase(),
        phone: phone!,
        passwordHash: passwordHash!,
        firstName: firstName ?? '',
        lastName: lastName ?? '',
        role,
        confirmed: false,
      };
      state.accounts[id] = { ...account, codes: sendCodes(account, account.phone) };
      return { body: { userId: id, validationRequired: true } };
    },

    contactInfoConfirm: request => {
      const { login, phoneToken, emailToken } = request.body as Record<string, string>;
      // With a user id in the address, somebody signed in confirms a new phone; without it, a
      // registration is confirmed by login. The slice drops the character in front of the id.
      const userId = request.place['userId']?.slice(1);
      const account = userId ? cloud.signedIn(request).account : find(login, roleOf(request));
      if ([phoneToken, emailToken].some(code => !code || code.length < 2 || code.length > 6)) throw new Refusal(400, 'Size must be between 2 and 6');
      const { codes } = account ?? {};
      // Both codes must be right, and an account with no codes pending gets the same refusal.
      if (!account || !codes || (userId && userId !== account.id) || codes.phone !== phoneToken || codes.email !== emailToken) {
        throw new Refusal(400, 'bad or discarded token');
      }
      // Set only by changeUserPhone; until this moment the old number stays in force.
      if (codes.newPhone) account.phone = codes.newPhone;
      account.confirmed = true;
      delete account.codes;
      return {};
    },

    resetPasswordToAjax: request => {
      const account = find((request.body as Body)['phoneOrEmail'], roleOf(request));
      if (!account) throw new Refusal(404, 'Account not found');
      // Kept apart from codes, so a reset doesn't discard a registration or phone change that is
      // still waiting for its codes.
      account.resetCodes = sendCodes(account, account.phone);
      return {};
    },

    resetPasswordCompleteToAjax: request => {
      const { phoneOrEmail, phoneToken, mailToken, newPassword } = request.body as Record<string, string>;
      const account = find(phoneOrEmail, roleOf(request));
      // The code from the mail is enough, because the phone may be lost.
      const isRight = account?.resetCodes && account.resetCodes.email === mailToken && (!phoneToken || account.resetCodes.phone === phoneToken);
      if (!isRight) throw new Refusal(400, 'bad or discarded token');
      // Comes before any change, so the reset codes remain valid for another try with a proper
      // digest.
      if (!HEX_DIGEST.test(newPassword ?? '')) throw new Refusal(400, 'Validation error');
      account.passwordHash = newPassword!;
      account.confirmed = true;
      delete account.resetCodes;
      // Signs the account out everywhere. If the refresh tokens stayed, refreshToken could still
      // open new sessions with them.
      for (const sessions of [state.sessions, state.refreshTokens]) {
        for (const [token, { userId }] of Object.entries(sessions)) if (userId === account.id) delete sessions[token];
      }
      return {};
    },

    getAccountByEmailOrPhone: ({ place, query }) => {
      if (!/^\/(user|pro)$/.test(place['path']!)) throw new Refusal(501, `not built: ${place['path']}`);
      // The phone counts only if login is absent. An empty login is still a value, so it finds
      // nothing and leads to a 404.
      const account = find(query.get('login') ?? query.get('phone'), place['path'] === '/pro' ? 'PRO' : 'USER');
      if (!account) throw new Refusal(404, 'Account not found');
      return { body: { login: account.login, confirmed: account.confirmed } };
    },

    getAjaxUsersById: request => {
      const { account } = cloud.signedIn(request);
      if (request.place['userId'] !== account.id) throw new Refusal(403, 'Forbidden');
      // Picked one by one, so that the password digest and pending codes stay out of the answer.
      const { id, login, phone, firstName, lastName } = account;
      return { body: { id, login, phone, firstName, lastName } };
    },

    changeUserPhone: request => {
      const { account } = cloud.signedIn(request);
      const { passwordHash, newPhone } = request.body as Record<string, string>;
      if (request.place['userId'] !== account.id) throw notFound('USER', request.place['userId']!);
      if (passwordHash !== account.passwordHash || !PHONE.test(newPhone ?? '')) throw new Refusal(400, 'bad_password_hash_or_new_phone');
      // This finds the account itself too, so its present number is refused as well.
      if (find(newPhone, account.role)) throw new Refusal(409, 'not_unique_new_phone');
      // Replaces earlier codes. The number waits in newPhone until contactInfoConfirm takes it
      // over.
      account.codes = { ...sendCodes(account, newPhone!), newPhone: newPhone! };
      return {};
    },
  };
}

/**
 * The upper bound is exclusive, so the result runs from 100000 to 999999: six digits, within the
 * length that contactInfoConfirm accepts.
 */
const newCode = (): string => String(randomInt(100_000, 1_000_000));
