// Who of the demo home has a sign-in to the product.
import { createHash } from 'node:crypto';
import type { Account } from '../backend/accounts.ts';
import { ANNA, JONAS, KARI, PASSWORD, type Person } from './home.ts';

/** Works in the back office: has a backend user, but no account in the app. */
export const EMPLOYEE: Person = { uid: 'erik', email: 'erik@example.com', firstname: 'Erik', lastname: 'Dahl', about: 'works in the back office' };
/** Has a backend user that never got an account record. */
const UNFINISHED: Person = {
  uid: 'ingrid',
  email: 'ingrid@example.com',
  firstname: 'Ingrid',
  lastname: 'Vik',
  about: 'did not finish the registration',
};

/** A number of so many digits, always the same for a text. */
export const digitsOf = (text: string, length: number): string =>
  BigInt(`0x${createHash('sha256').update(text).digest('hex')}`)
    .toString()
    .slice(0, length);

export const googleId = (email: string): string => digitsOf(email, 21);
export const appleId = (email: string): string => `000123.${digitsOf(`apple ${email}`, 32)}.0815`;

const account = ({ uid, email, firstname, lastname }: Person): Account => ({
  localId: uid,
  email,
  emailVerified: false,
  password: PASSWORD,
  displayName: `${firstname} ${lastname}`,
  providers: [],
  createdAt: Date.parse('2026-01-01T08:00:00Z'),
  tokensValidFrom: 0,
});

/** Jonas can also sign in with Google. */
const withGoogle = (owner: Account): Account => {
  const { email = '', displayName } = owner;
  return { ...owner, emailVerified: true, providers: [{ providerId: 'google.com', rawId: googleId(email), email, displayName }] };
};

export const accountsOfHome = (): Account[] => [
  account(ANNA),
  withGoogle(account(JONAS)),
  account(KARI),
  { ...account(EMPLOYEE), customClaims: { isEmployee: true } },
  account(UNFINISHED),
];
