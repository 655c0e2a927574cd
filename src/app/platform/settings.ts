import type { Brand } from './brands.ts';
import { VALUES } from './settings.values.ts';

/** What differs between builds. Values come from scripts/settings.mjs; nothing here changes while the app runs. */
export interface Settings {
  production: boolean;
  brand: Brand;
  version: string;
  /** Development: every outside host is reached through the clouds of this machine. */
  localClouds?: boolean;
  crowUrl: string;
  ajaxUrl: string;
  ajaxApiKey: string;
  /** Pictures of the hub vendor's products; ends in "/". */
  ajaxProductImagesUrl: string;
  /** Host prefix of the backend's cloud functions: region and project. */
  zwaveIntegration: string;
  functionsDomain: string;
  zwaveInstall: string;
  tycoReq: string;
  /** Base of the backend's cloud functions; ends in "/". */
  stripeFunctionsUrl: string;
  clientId: string;
  clientSecret: string;
  nexaUrl: string;
  /** Of the bridges' events. */
  nexaStreamUrl: string;
  /** Of the pictures for rooms. */
  nexaWebUrl: string;
  staticMapUrl: string;
  /** Of the maps that people can move, and of the search for places. */
  mapTilesUrl: string;
  placesUrl: string;
  cameraPlatformUrl: string;
  cameraAppId: string;
  cameraAppSecret: string;
  firebaseConfig: {
    apiKey: string;
    authDomain: string;
    databaseURL: string;
    projectId: string;
    storageBucket: string;
    messagingSenderId: string;
    appId: string;
    /** Empty: no analytics. */
    measurementId: string;
    webClientId: string;
    /** Google's id of the iOS app. */
    iosClientId?: string;
  };
  /** Who the privacy policy speaks for. */
  policy: { operator: string; address: string; contact: string; date: string };
}

const values = VALUES as unknown as Settings;
export const SETTINGS: Settings = { ...values, brand: values.brand.toLowerCase() as Brand };
