import type { Account } from '../backend/auth.ts';
import { PASSWORD, PEOPLE } from './home.ts';

/** Works in the back office: has a backend user, but no account in the app. */
export const EMPLOYEE = { uid: 'erik', email: 'erik@example.com' };
/** Has a backend user that never got an account record. */
export const UNFINISHED = { uid: 'ingrid', email: 'ingrid@example.com' };

const account = ({ uid, email, firstname, lastname }: { uid: string; email: string; firstname?: string; lastname?: string }): Account => ({
  localId: uid, email, emailVerified: false, password: PASSWORD, displayName: firstname && `${firstname} ${lastname}`,
  providers: [], createdAt: Date.parse('2026-01-01T08:00:00Z'), tokensValidFrom: 0,
});

export const accountsOfHome = (): Account[] => [...PEOPLE.filter(({ uid }) => uid !== 'olav'), EMPLOYEE, UNFINISHED].map(account);
