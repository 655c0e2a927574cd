import { Injectable } from '@angular/core';
import { SETTINGS } from '#platform/settings';

/** Does nothing in a build without analytics. */
@Injectable({ providedIn: 'root' })
export class Analytics {
  private sdk?: ReturnType<typeof start>;

  async setUser(uid: string): Promise<void> {
    const sdk = await this.load();
    sdk?.setUserId(sdk.analytics, uid);
  }

  async send(name: string, parameters: Record<string, unknown>): Promise<void> {
    const sdk = await this.load();
    sdk?.logEvent(sdk.analytics, name, parameters);
  }

  private async load(): Promise<Awaited<ReturnType<typeof start>> | undefined> {
    return SETTINGS.firebaseConfig.measurementId ? await (this.sdk ??= start()) : undefined;
  }
}

async function start() {
  const [{ initializeAnalytics, logEvent, setUserId }, { firebaseApp }] = await Promise.all([import('firebase/analytics'), import('./firebase-app.ts')]);
  // Address and title would come with each event, and they hold the open panel's name and id.
  const analytics = initializeAnalytics(firebaseApp, { config: { send_page_view: false, page_location: location.origin, page_title: '' } });
  return { analytics, logEvent, setUserId };
}
