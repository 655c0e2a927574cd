import { initializeApp } from 'firebase/app';
import { SETTINGS } from './settings.ts';

export const firebaseApp = initializeApp(SETTINGS.firebaseConfig);
