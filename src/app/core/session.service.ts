import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';
import { parsePanelKey } from './panel-key.ts';
import type { StoredValues } from './stored-values.ts';

interface Panel {
  /** As it stands in the route. */
  key: string;
  /** Crow: the panel's MAC; PowerManage: its serial; hub: its id. */
  id: string;
  name: string;
}

/** The open panel with the credentials of its vendor's cloud, as they were at one moment. */
export type OpenPanel =
  | (Panel & { type: 'crow'; /** For each call of `sdk`. */ crow: { token: string; control_panel_mac: string } })
  | (Panel & { type: 'tyco'; tyco: { uToken: string; sToken: string; url: string; apiVersion: number } })
  | (Panel & { type: 'ajax'; ajax: { token: string; apiKey: string }; userId: string; hubId: string; role: StoredValues['ajaxRole'] });

/** What a vendor's cloud said when a panel was opened there. */
export type NewPanel = { /** Of its record in the back office; Crow panels may have none. */ docId?: string | undefined } & (
  | { type: 'crow' }
  | { type: 'tyco'; serial: string; url: string; apiVersion: number; uToken: string; sToken: string }
  | { type: 'ajax'; role: StoredValues['ajaxRole']; user: StoredValues['ajaxUser'] }
);

interface Tokens {
  token?: unknown;
  uToken?: unknown;
  sToken?: unknown;
}

const PANEL_KEYS = [
  'macAndName',
  'pType',
  'access_token',
  'userToken',
  'sessionToken',
  'serverUrl',
  'serverVersion',
  'ajaxToken',
  'ajaxUID',
  'ajaxRole',
] as const;

/** A logout keeps these, when they hold something. */
const KEPT = ['lang', 'appleAuthData', 'hiddenAppleAccountDialog', 'darkTheme', 'bioAuth', 'bioEmail', 'showZwave', 'zWaveDevices', 'zWaveGuiLayout'] as const;

/** Who uses the phone, and which panel is open. Only this service touches the keys of the session. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly store = inject(Store);

  /** Nothing may be stored for this user any more: what watches the backend ends with it. */
  readonly ended = new Subject<void>();

  /** The hub's token whose renewal has begun. That it is refused doesn't end the session, also without a connection: a renewal decides. */
  runOut: string | null = null;

  /** Since the app has started, its last panel was opened again, or the user had to choose. From now on the user always does. */
  hasResumed = false;

  /** Undefined when none is open. A missing token reads as the empty text: the vendor's refusal then ends the session. */
  async openPanel(): Promise<OpenPanel | undefined> {
    const stored = await this.store.read(...PANEL_KEYS);
    if (!stored.macAndName) return undefined;
    const { id, name, type = stored.pType } = parsePanelKey(stored.macAndName);
    const panel = { key: stored.macAndName, id, name };
    if (type === 'crow') return { ...panel, type, crow: { token: stored.access_token ?? '', control_panel_mac: id } };
    if (type === 'tyco') {
      return {
        ...panel,
        type,
        tyco: { uToken: stored.userToken ?? '', sToken: stored.sessionToken ?? '', url: stored.serverUrl ?? '', apiVersion: Number(stored.serverVersion) },
      };
    }
    if (type !== 'ajax') return undefined;
    return {
      ...panel,
      type,
      ajax: { token: stored.ajaxToken ?? '', apiKey: SETTINGS.ajaxApiKey },
      userId: stored.ajaxUID ?? '',
      hubId: id,
      role: stored.ajaxRole ?? 'USER',
    };
  }

  /** Whether the tokens that a request was sent with are still the present ones. One that wasn't sent doesn't count. */
  async holds(vendor: string, { token, uToken, sToken }: Tokens): Promise<boolean> {
    const stored = await this.store.read('access_token', 'ajaxToken', 'userToken', 'userTokens', 'sessionToken');
    if (vendor === 'Crow') return !token || token === stored.access_token;
    if (vendor === 'Ajax') return !token || (token === stored.ajaxToken && token !== this.runOut);
    const userTokens: unknown[] = [stored.userToken, ...Object.values(stored.userTokens ?? {})];
    return (!uToken || userTokens.includes(uToken)) && (!sToken || sToken === stored.sessionToken);
  }

  /** Before the way to a panel: all that its pages read, together, so that no token goes to another panel's server. */
  async preparePanel(panel: NewPanel): Promise<void> {
    const common = { pType: panel.type, systemDocId: panel.docId, macAndName: undefined /* until it is entered */ };
    if (panel.type === 'crow') return this.store.write(common);
    if (panel.type === 'ajax') return this.store.write({ ...common, ajaxRole: panel.role, ajaxUser: panel.user });
    const { serial, url, apiVersion, uToken, sToken } = panel;
    const opened = new Set(await this.store.get('userCodesTyco')).add(serial);
    await this.store.write({
      ...common,
      serverUrl: url,
      serverVersion: apiVersion,
      userToken: uToken,
      sessionToken: sToken,
      userCodesTyco: [...opened],
      tycoPanelInfo: undefined, // that of the panel before
    });
  }

  /** The key of a panel's route becomes the open panel. */
  async enterPanel(key: string): Promise<void> {
    const { type, id } = parsePanelKey(key);
    const before = await this.store.get('macAndName');
    // An address can lead here past the list. The session then is another panel's, and the server would show and arm that one.
    const isForeign = !!before && parsePanelKey(before).id !== id;
    await this.store.write({ macAndName: key, ...(type && { pType: type }), ...(isForeign && { sessionToken: undefined }) });
  }

  async leavePanel(): Promise<void> {
    await this.store.remove('sessionToken', 'macAndName');
  }

  /** Everything of the user goes; what belongs to the phone stays. */
  async clearButPreferences(): Promise<void> {
    this.ended.next();
    const stored = await this.store.read(...KEPT);
    if (stored.bioAuth !== true) stored.bioEmail = null;
    await this.store.clear();
    const kept = Object.fromEntries(Object.entries(stored).filter(([, value]) => value)) as Partial<typeof stored>;
    await this.store.write(kept);
  }
}
