import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { AccountService } from '#core/account.service';
import { AppLog } from '#core/app-log';
import { Freshness } from '#core/freshness';
import { LoggerService } from '#core/logger.service';
import { Navigation } from '#core/navigation';
import { buildPanelKey, panelPath } from '#core/panel-key';
import { SessionService, type NewPanel } from '#core/session.service';
import { HubLogin } from './hub-login.ts';
import { canOpen, type PanelListEntry } from './panel-list-entry.ts';
import { PowerManageLogin } from './power-manage-login.ts';

/** From a tap on a system to its control page, one at a time. */
@Injectable()
export class PanelOpening {
  private readonly account = inject(AccountService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly hub = inject(HubLogin);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly navigation = inject(Navigation);
  private readonly powerManage = inject(PowerManageLogin);
  private readonly session = inject(SessionService);

  private readonly opening = signal<PanelListEntry | undefined>(undefined);
  /** Until it is open, or can't be opened. */
  readonly current = this.opening.asReadonly();

  constructor() {
    inject(Freshness).waitFor(() => !!this.opening());
  }

  async open(entry: PanelListEntry): Promise<void> {
    if (this.opening() || !canOpen(entry)) return;
    this.opening.set(entry);
    try {
      const user = await this.account.current();
      this.log.set({ serial: entry.mac });
      const panel = await this.signIn(entry);
      // Meanwhile the user may have gone elsewhere, or logged out.
      if (!panel || this.destroyRef.destroyed || (await this.account.current())?.uid !== user?.uid) return;
      await this.session.preparePanel(panel);
      const key = buildPanelKey(entry.name, entry.type, entry.mac);
      if (await this.navigation.toRoot(panelPath(key))) void this.logger.addLogItem('NAV_TO_CONTROL_PAGE', { info: key, user: user?.email });
    } catch (error) {
      this.logger.tell(error);
    } finally {
      this.opening.set(undefined);
    }
  }

  private async signIn(entry: PanelListEntry): Promise<NewPanel | undefined> {
    if (entry.type === 'tyco') return this.powerManage.open(entry);
    if (entry.type === 'ajax') return this.hub.open(entry);
    return { type: 'crow', docId: entry.docId };
  }
}
