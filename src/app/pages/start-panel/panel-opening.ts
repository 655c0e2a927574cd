import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { AccountService } from '#core/accounts/account.service';
import { buildPanelKey, panelPath } from '#core/accounts/panel-key';
import { SessionService, type NewPanel } from '#core/accounts/session.service';
import { Freshness } from '#core/reading/freshness';
import { AppLog } from '#core/records/app-log';
import { LoggerService } from '#core/screen/logger.service';
import { Navigation } from '#core/screen/navigation';
import { HubLogin } from './hub-login.ts';
import { canOpen, type PanelListEntry } from './panel-list-entry.ts';
import { TycoLogin } from './tyco-login.ts';

/** From a tap on a system to its control page. The latest tap counts: a silent cloud keeps nobody from another home. */
@Injectable()
export class PanelOpening {
  private readonly account = inject(AccountService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly hub = inject(HubLogin);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly navigation = inject(Navigation);
  private readonly tyco = inject(TycoLogin);
  private readonly session = inject(SessionService);

  private readonly opening = signal<PanelListEntry | undefined>(undefined);
  /** The system that is being opened. */
  readonly current = this.opening.asReadonly();
  /** The session is being stored and the control page opened: a tap on another system would mix the two. */
  private isEntering = false;

  constructor() {
    inject(Freshness).waitFor(() => !!this.opening());
  }

  async open(entry: PanelListEntry): Promise<void> {
    if (this.isEntering || this.opening()?.mac === entry.mac || !canOpen(entry)) return;
    this.opening.set(entry);
    // Once people have chosen another system or left the list, nothing is asked or told about this one.
    const isWanted = () => this.opening() === entry && !this.destroyRef.destroyed;
    try {
      const user = await this.account.current();
      this.log.set({ serial: entry.mac });
      const panel = await this.signIn(entry, isWanted);
      const isSame = (await this.account.current())?.uid === user?.uid;
      if (!panel || !isSame || !isWanted()) return;
      this.isEntering = true;
      const key = buildPanelKey(entry.name, entry.type, entry.mac);
      await this.session.preparePanel(panel, key);
      if (await this.navigation.toRoot(panelPath(key))) void this.logger.addLogItem('NAV_TO_CONTROL_PAGE', { info: key, user: user?.email });
    } catch (error) {
      if (isWanted()) this.logger.tell(error);
      else void this.logger.handleError(error);
    } finally {
      if (this.opening() === entry) {
        this.opening.set(undefined);
        this.isEntering = false;
      }
    }
  }

  private async signIn(entry: PanelListEntry, isWanted: () => boolean): Promise<NewPanel | undefined> {
    if (entry.type === 'tyco') return this.tyco.open(entry, { isWanted });
    if (entry.type === 'ajax') return this.hub.open(entry, isWanted);
    return { type: 'crow', docId: entry.docId };
  }
}
