// What the app asks about accounts before, or instead of, a sign-in.
import { signInMethods } from '../backend/accounts.ts';
import { refuse, type Call, type Surroundings } from '../service.ts';

interface Request {
  email?: unknown;
  action?: unknown;
  appName?: unknown;
  uid?: unknown;
  claims?: Record<string, unknown>;
}

const bodyOf = ({ body }: Call): Request => (typeof body === 'object' && body !== null ? body : {});
const addressOf = (call: Call): string => String(bodyOf(call).email ?? '').toLowerCase();

/** How an address can sign in (LOGIN_DATA), or the server of its account in the older app (DIST_BY_EMAIL). */
export function getLoginData(call: Call, { backend }: Surroundings) {
  const email = addressOf(call);
  switch (bodyOf(call).action) {
    case 'LOGIN_DATA': {
      const account = backend.auth.accounts.byEmail(email);
      if (!account) return { body: {} };
      const hasRecord = !!backend.documents.get(`Authentications_v2/${account.localId}`);
      return { body: { data: { provider: hasRecord ? signInMethods(account) : [], isEmployee: account.customClaims?.['isEmployee'] === true } } };
    }
    case 'DIST_BY_EMAIL': {
      const user = backend.documents.list('Norvane1Users').find(record => record['email'] === email);
      if (!user) return refuse(404, { error: 'USER_NOT_FOUND' });
      const [system] = user['systems'] as { distributor: string }[];
      const distributor = backend.documents.list('Distributors').find(({ name }) => name === system?.distributor);
      if (!distributor) return refuse(404, { error: 'DISTRIBUTOR_NOT_FOUND' });
      const address = (distributor['ipmp'] as { address?: string } | undefined)?.address;
      return address ? { body: { data: address } } : refuse(404, { error: 'DISTRIBUTOR_HAS_NO_ADDRESS' });
    }
    default:
      return refuse(400, { error: 'UNKNOWN_ACTION' });
  }
}

export function passwordReminder(call: Call, { backend }: Surroundings) {
  const account = backend.auth.accounts.byEmail(addressOf(call));
  if (!account) return { body: { message: 'There is no account with this address' } };
  backend.auth.sendLink(account, { requestType: 'PASSWORD_RESET' }, String(bodyOf(call).appName || 'accounts'));
  return { body: { message: 'The e-mail was created' } };
}

/** People may tell which version of the app they use; every other claim gives rights, and is the back office's to set. */
export function webAuthClaim(call: Call, { backend }: Surroundings) {
  const account = ownAccount(call, backend);
  if (!account) return refuse(403, { error: 'NOT_YOUR_ACCOUNT' });
  const { appV, ...others } = bodyOf(call).claims ?? {};
  if (typeof appV !== 'string' || Object.keys(others).length) return refuse(400, { error: 'UNKNOWN_CLAIM' });
  backend.auth.accounts.save({ ...account, customClaims: { ...account.customClaims, appV } });
  return { body: { message: 'The claims are set' } };
}

export function deleteUser(call: Call, { backend }: Surroundings) {
  const account = ownAccount(call, backend);
  if (!account) return refuse(403, { error: 'NOT_YOUR_ACCOUNT' });
  backend.auth.accounts.delete(account.localId);
  return { body: { message: 'The user is deleted' } };
}

/** The account that the request names, if the request's ID token is that account's own. */
function ownAccount(call: Call, backend: Surroundings['backend']) {
  const user = backend.userOf(call.headers['authorization']);
  return user && user.sub === bodyOf(call).uid ? backend.auth.accounts.get(user.sub) : undefined;
}
