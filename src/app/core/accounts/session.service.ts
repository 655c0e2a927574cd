import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';
import type { StoredValues } from '#core/records/stored-values';
import { parsePanelKey } from './panel-key.ts';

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
  | (Panel & { type: 'tyco'; tyco: { uToken: string; sToken: string; url: string; apiVersion: number; /** For a new session. */ panelSerial: string } })
  | (Panel & { type: 'ajax'; ajax: { token: string; apiKey: string }; userId: string; hubId: string });

/** What a vendor's cloud said when a panel was opened there. */
export type NewPanel = { /** Of its record in the back office; Crow panels may have none. */ docId?: string | undefined } & (
  | { type: 'crow' }
  | { type: 'tyco'; serial: string; url: string; apiVersion: number; uToken: string; sToken: string }
  | { type: 'ajax'; role: StoredValues['ajaxRole']; user: StoredValues['ajaxUser'] }
);

const PANEL_KEYS = ['macAndName', 'pType', 'access_token', 'userToken', 'sessionToken', 'serverUrl', 'serverVersion', 'ajaxToken', 'ajaxUID'] as const;

/** A logout keeps these, except for `false`, 0 and empty texts. */
const KEPT = [
  'lang',
  'appleAuthData',
  'hiddenAppleAccountDialog',
  'darkTheme',
  'bioAuth',
  'bioEmail',
  'showZwave',
  'zWaveDevices',
  'zWaveGuiLayout',
  'callsToEnd',
  'unsettledMembers',
  'callsToGiveBack',
  'refusedPasswords',
] as const;

/** What lets somebody into the account and the vendors' clouds. */
const KEYS_OF_CLOUDS = ['user', 'access_token', 'userToken', 'userTokens', 'sessionToken', 'ajaxToken', 'ajaxRefreshToken', 'nexaToken'] as const;

/** Which panel is open, which only this service decides, and what ends with the sign-in. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly store = inject(Store);

  /** Nothing may be stored for this user any more: what watches the backend ends with it. */
  readonly ended = new Subject<void>();

  /** Grows with each end. What was asked for before doesn't concern who is signed in now. */
  ends = 0;

  /** What people must know before the end of a vendor's session takes them away from their panel. */
  readonly farewells = new Set<() => Promise<unknown> | undefined>();

  /** Orders to homes that have no answer yet. A logout waits for them, because people may arm and log out at once. */
  readonly orders = new Set<Promise<unknown>>();

  /** Since the app has started, its last panel was opened again, or the user had to choose. From now on the user always does. */
  hasResumed = false;

  /** Key of the panel that was chosen from the user's list, until it is entered. */
  private prepared = '';

  /** Which panel is open; undefined when none is. A missing token reads as the empty text, and is renewed with the first call. */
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
        tyco: {
          uToken: stored.userToken ?? '',
          sToken: stored.sessionToken ?? '',
          url: stored.serverUrl ?? '',
          apiVersion: Number(stored.serverVersion),
          panelSerial: id,
        },
      };
    }
    if (type !== 'ajax') return undefined;
    return {
      ...panel,
      type,
      ajax: { token: stored.ajaxToken ?? '', apiKey: SETTINGS.ajaxApiKey },
      userId: stored.ajaxUID ?? '',
      hubId: id,
    };
  }

  /** Before the way to a panel: all that its pages read, together, so that no token goes to another panel's server. */
  async preparePanel(panel: NewPanel, key: string): Promise<void> {
    this.prepared = key;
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

  isPrepared(key: string): boolean {
    return this.prepared === key;
  }

  /** The key of a panel's route becomes the open panel. False when it must be chosen from the list first. Whether it is the user's, `Homes` tells. */
  async enterPanel(key: string): Promise<boolean> {
    const isPrepared = this.isPrepared(key);
    this.prepared = '';
    const { type, id } = parsePanelKey(key);
    const before = await this.store.get('macAndName');
    const isSame = !!before && parsePanelKey(before).id === id;
    // An address can lead here past the list. Server and session then are another panel's, and that one would be shown and armed.
    if (type === 'tyco' && !isPrepared && !isSame) return false;
    const isForeign = !!before && !isSame;
    await this.store.write({ macAndName: key, ...(type && { pType: type }), ...(isForeign && { ajaxRole: undefined, ajaxUser: undefined }) });
    return !!(await this.openPanel());
  }

  async leavePanel(): Promise<void> {
    await this.store.remove('sessionToken', 'macAndName');
  }

  /** The open panel has got another name: under it the app finds the panel at its next start. */
  async renamePanel(key: string): Promise<void> {
    await this.store.set('macAndName', key);
  }

  /** Forgets the user of the hubs' cloud. That is no logout: the refresh token stays, and the app signs in again by itself when it needs to. */
  async forgetHubs(): Promise<void> {
    await this.store.remove('ajaxUID', 'ajaxToken', 'ajaxRole');
  }

  /** For everything that still runs for the user. */
  end(): void {
    this.prepared = '';
    this.ends++;
    this.ended.next();
  }

  /** Nobody gets in with what lies on the phone. The rest goes on being that person's. */
  async lock(): Promise<void> {
    this.end();
    const user = await this.store.get('user');
    if (user) await this.store.set('lastUser', user.uid);
    await this.store.remove(...KEYS_OF_CLOUDS);
  }

  /** Everything of the user goes but `KEPT`: what belongs to the phone, and what this person has begun and must still finish. */
  async clearButPreferences(): Promise<void> {
    this.end();
    const stored = await this.store.read(...KEPT);
    if (stored.bioAuth !== true) stored.bioEmail = null;
    await this.store.clear();
    const kept = Object.fromEntries(Object.entries(stored).filter(([, value]) => value)) as Partial<typeof stored>;
    await this.store.write(kept);
  }
}
