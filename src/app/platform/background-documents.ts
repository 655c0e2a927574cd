import { Injectable, inject } from '@angular/core';
import * as z from 'zod/mini';
import { BackendAuth } from './backend-auth.ts';
import { Http } from './http.ts';
import { localClouds } from './local-clouds.ts';
import { SETTINGS } from './settings.ts';

/** Milliseconds that a token must still be good for. */
const MARGIN = 5 * 60_000;
const Renewed = z.object({ id_token: z.string(), expires_in: z.coerce.number() });

/**
 * Writes records also when the app has been in the background for long. The document store's SDK can't: phones stop what a page
 * itself sends after some minutes, but not what their own client does.
 */
@Injectable({ providedIn: 'root' })
export class BackgroundDocuments {
  private readonly auth = inject(BackendAuth);
  private readonly http = inject(Http);
  private held?: { uid: string; token: string; until: number };

  /** Writes a whole record of texts and numbers. */
  async set(collection: string, id: string, record: Record<string, string | number>): Promise<void> {
    const [token, local] = await Promise.all([this.token(), localClouds()]);
    const root = `projects/${SETTINGS.firebaseConfig.projectId}/databases/(default)/documents`;
    const fields = Object.fromEntries(
      Object.entries(record).map(([name, value]) => [name, typeof value === 'string' ? { stringValue: value } : { doubleValue: value }]),
    );
    await this.http.send({
      method: 'POST',
      address: `${local ? `http://localhost:${local.documents}` : 'https://firestore.googleapis.com'}/v1/${root}:commit`,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      body: { json: { writes: [{ update: { name: `${root}/${collection}/${id}`, fields } }] } },
      timeout: 10_000,
    });
  }
  /** The SDK, too, would renew it with a request of the page. */
  private async token(): Promise<string> {
    const { uid, refreshToken } = await this.auth.refreshToken();
    if (this.held?.uid !== uid) {
      const known = await this.auth.idToken();
      this.held = { uid, token: known!.token, until: Number(known!.claims['exp']) * 1000 };
    }
    if (this.held.until - Date.now() < MARGIN) {
      const local = await localClouds();
      const reply = await this.http.send({
        method: 'POST',
        address: `${local ? `http://localhost:${local.auth}/` : 'https://'}securetoken.googleapis.com/v1/token?key=${SETTINGS.firebaseConfig.apiKey}`,
        headers: {},
        body: { urlEncoded: { grant_type: 'refresh_token', refresh_token: refreshToken } },
      });
      const { id_token: token, expires_in: seconds } = Renewed.parse(reply);
      this.held = { uid, token, until: Date.now() + seconds * 1000 };
    }
    return this.held.token;
  }
}
