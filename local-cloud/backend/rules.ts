// Who may read and write what. Back-office collections that the app only reads are written by the demo home alone.
import type { Access, Rules } from './firestore.ts';
import type { StorageRule } from './storage.ts';

const signedIn = ({ user }: Access) => !!user;
const readOnly = ({ user, operation }: Access) => !!user && (operation === 'list' || operation === 'get');

/** A record that belongs to the e-mail address in one of its fields. Lists are checked record by record. */
const ownAddress = (field: string) => ({ user, operation, before, after }: Access) =>
  !!user && (operation === 'list' || [before, after].every(record => !record || record[field] === user.email));

export const RULES: Rules = {
  Authentications_v2: ({ user, operation, path, before, after }) =>
    !!user && (operation === 'list' || path[1] === user.sub) && (!before || before['uid'] === user.sub) && (!after || after['uid'] === user.sub),
  Customers: access => readOnly(access) && ownAddress('cEmail')(access),
  FCM_tokens: ownAddress('email'),
  Systems: signedIn,
  Invitations: readOnly,
  SystemLog: ({ operation }) => operation === 'create',
};

export const STORAGE_RULE: StorageRule = user => !!user;
