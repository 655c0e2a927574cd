import { Injectable, inject } from '@angular/core';
import { BackendAuth } from './backend-auth.ts';
import { Http } from './http.ts';
import { localClouds } from './local-clouds.ts';
import { SETTINGS } from './settings.ts';

/**
 * Writes records also when the app has been in the background for long. The document store's SDK can't: phones stop what a page
 * itself sends after some minutes, but not what their own client does.
 */
@Injectable({ providedIn: 'root' })
export class BackgroundDocuments {
  private readonly auth = inject(BackendAuth);
  private readonly http = inject(Http);

  /** Writes a whole record of texts and numbers. */
  async set(collection: string, id: string, record: Record<string, string | number>): Promise<void> {
    const [token, local] = await Promise.all([this.auth.idToken(), localClouds()]);
    const root = `projects/${SETTINGS.firebaseConfig.projectId}/databases/(default)/documents`;
    const fields = Object.fromEntries(
      Object.entries(record).map(([name, value]) => [name, typeof value === 'string' ? { stringValue: value } : { doubleValue: value }]),
    );
    await this.http.send({
      method: 'POST',
      address: `${local ? `http://localhost:${local.documents}` : 'https://firestore.googleapis.com'}/v1/${root}:commit`,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token?.token}` },
      body: { json: { writes: [{ update: { name: `${root}/${collection}/${id}`, fields } }] } },
      timeout: 10_000,
    });
  }
}
