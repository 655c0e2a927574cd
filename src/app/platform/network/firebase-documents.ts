// Loaded after the sign-in: the document store is the heaviest part of the SDK.
import {
  collection,
  connectFirestoreEmulator,
  disableNetwork,
  doc,
  enableNetwork,
  getDocFromServer,
  getDocsFromServer,
  initializeFirestore,
  limit,
  memoryEagerGarbageCollector,
  memoryLocalCache,
  onSnapshot,
  orderBy,
  query,
  runTransaction,
  setLogLevel,
  where,
} from 'firebase/firestore';
import { localPorts } from '#platform/local-clouds';
import { endRequestsInTime } from './document-requests.ts';
import { firebaseApp } from './firebase-app.ts';
import { auth } from './firebase-auth.ts'; // requests carry the signed-in user's token

// Its warnings hold what it failed to write: passwords, codes and push tokens would stand in the console.
setLogLevel('error');

endRequestsInTime();
const local = localPorts();
// Otherwise it would keep every record until the app is closed: with the codes and passwords in it, and for whoever signs in next.
const localCache = memoryLocalCache({ garbageCollector: memoryEagerGarbageCollector() });
export const store = initializeFirestore(firebaseApp, { localCache, ignoreUndefinedProperties: true });
// Browsers open six connections per host, and each tab holds two: so each tab gets a host name of its own.
if (local) connectFirestoreEmulator(store, `t${crypto.randomUUID()}.localhost`, local.documents);

/** A transaction that can't get a new ID token breaks the whole store until the app starts anew. So it is fetched before. */
export const renewToken = (): Promise<unknown> | undefined => auth.currentUser?.getIdToken();

export { collection, disableNetwork, doc, enableNetwork, getDocFromServer, getDocsFromServer, limit, onSnapshot, orderBy, query, runTransaction, where };
