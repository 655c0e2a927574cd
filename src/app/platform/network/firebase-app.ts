import { initializeApp } from 'firebase/app';
import { SETTINGS } from '#platform/settings';

export const firebaseApp = initializeApp(SETTINGS.firebaseConfig);
