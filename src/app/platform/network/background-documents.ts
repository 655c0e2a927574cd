import { Injectable, inject } from '@angular/core';
import * as z from 'zod/mini';
import { localClouds } from '#platform/local-clouds';
import { SETTINGS } from '#platform/settings';
import { SteadyClock } from '#platform/steady-clock';
import { BackendAuth } from './backend-auth.ts';
import { Http } from './http.ts';

/** Milliseconds that a token must still be good for. */
const MARGIN = 5 * 60_000;
const TYPES = { string: 'stringValue', number: 'doubleValue', boolean: 'booleanValue' } as const;
type Fields = Record<string, string | number | boolean>;
type Writer = Awaited<ReturnType<BackendAuth['refreshToken']>>;
const Renewed = z.object({ id_token: z.string(), expires_in: z.coerce.number() });

/**
 * Writes records also when the app has been in the background for long. The document store's SDK can't: phones stop what a page
 * itself sends after some minutes, but not what their own client does.
 */
@Injectable({ providedIn: 'root' })
export class BackgroundDocuments {
  private readonly auth = inject(BackendAuth);
  private readonly clock = inject(SteadyClock);
  private readonly http = inject(Http);
  private held?: { uid: string; token: string; until: number };

  /** Writes a whole record. */
  async set(collection: string, id: string, record: Fields): Promise<void> {
    await this.write(await this.auth.refreshToken(), collection, id, record);
  }

  /** What changes only these fields of a record, as who is signed in now: also after that person's logout. */
  async changeLater(collection: string, id: string, fields: Fields): Promise<() => Promise<void>> {
    const { uid, refreshToken } = await this.auth.refreshToken();
    const only = { updateMask: { fieldPaths: Object.keys(fields) }, currentDocument: { exists: true } };
    return () => this.write({ uid, refreshToken }, collection, id, fields, only);
  }

  private async write(writer: Writer, collection: string, id: string, record: Fields, condition: object = {}): Promise<void> {
    const [token, local] = await Promise.all([this.token(writer), localClouds()]);
    const root = `projects/${SETTINGS.firebaseConfig.projectId}/databases/(default)/documents`;
    const fields = Object.fromEntries(Object.entries(record).map(([name, value]) => [name, { [TYPES[typeof value as keyof typeof TYPES]]: value }]));
    await this.http.send({
      method: 'POST',
      address: `${local ? `http://localhost:${local.documents}` : 'https://firestore.googleapis.com'}/v1/${root}:commit`,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      body: { json: { writes: [{ update: { name: `${root}/${collection}/${id}`, fields }, ...condition }] } },
      timeout: 10_000,
    });
  }

  /** Not the SDK's own: that one is renewed by a request of the page, and tells its end by the backend's clock. */
  private async token({ uid, refreshToken }: Writer): Promise<string> {
    if (this.held?.uid !== uid || this.held.until - this.clock.now() < MARGIN) {
      const local = await localClouds();
      const reply = await this.http.send({
        method: 'POST',
        address: `${local ? `http://localhost:${local.auth}/` : 'https://'}securetoken.googleapis.com/v1/token?key=${SETTINGS.firebaseConfig.apiKey}`,
        headers: {},
        body: { urlEncoded: { grant_type: 'refresh_token', refresh_token: refreshToken } },
      });
      const { id_token: token, expires_in: seconds } = Renewed.parse(reply);
      this.held = { uid, token, until: this.clock.now() + seconds * 1000 };
    }
    return this.held.token;
  }
}
