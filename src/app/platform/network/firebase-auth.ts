// Loaded after the first screen is drawn.
import {
  GoogleAuthProvider,
  OAuthProvider,
  connectAuthEmulator,
  createUserWithEmailAndPassword,
  indexedDBLocalPersistence,
  browserLocalPersistence,
  initializeAuth,
  linkWithCredential,
  onAuthStateChanged,
  signInWithCredential,
  signInWithEmailAndPassword,
  signOut,
  updatePassword,
  type AuthCredential,
  type User,
} from 'firebase/auth';
import { localPorts } from '#platform/local-clouds';
import { firebaseApp } from './firebase-app.ts';

const local = localPorts();
// `getAuth` would load a script from the provider and wait for it, which phones can't do.
export const auth = initializeAuth(firebaseApp, { persistence: [indexedDBLocalPersistence, browserLocalPersistence] });
if (local) connectAuthEmulator(auth, `http://localhost:${local.auth}`, { disableWarnings: true });

export { createUserWithEmailAndPassword, linkWithCredential, onAuthStateChanged, signInWithCredential, signInWithEmailAndPassword, signOut, updatePassword };
export type { User };

/** The proof of a Google or Apple sign-in, in the form that the backend takes. */
export function credentialOf(provider: string, idToken: string, accessToken?: string): AuthCredential {
  if (provider === 'google.com') return GoogleAuthProvider.credential(idToken, accessToken ?? null);
  return new OAuthProvider(provider).credential({ idToken, ...(accessToken && { accessToken }) });
}
