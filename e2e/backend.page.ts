// The app's services for its backend without the app, so that a test can call them as pages do.
import '@angular/compiler';
import { createApplication } from '@angular/platform-browser';
import { BackendAuth } from '#platform/network/backend-auth';
import { Documents } from '#platform/network/documents';
import { FirebaseService } from '#core/records/firebase.service';

const { injector } = await createApplication();
const services = {
  auth: injector.get(BackendAuth),
  documents: injector.get(Documents),
  firebase: injector.get(FirebaseService),
  /** What live queries told. */
  heard: [] as unknown[],
};

declare global {
  var backend: typeof services;
}
globalThis.backend = services;
