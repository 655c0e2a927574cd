import { Component, DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { takeUntil } from 'rxjs';
import { Store } from '#platform/store';
import { AccountService } from '#core/account.service';
import { FirebaseService } from '#core/firebase.service';
import { AppLog } from '#core/app-log';
import { LoggerService } from '#core/logger.service';
import { NetworkService } from '#core/network.service';
import { PanelMenu } from '#core/panel-menu';
import { SessionService } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { CurrentPanel } from '#panel/current-panel';
import { PANEL_PROVIDERS } from '#panel/providers';
import { menuEntries } from './menu-entries.ts';
import { NavBarComponent } from './nav-bar.component.ts';
import { PageRights } from './page-rights.ts';

/** The open panel: its menu, and what concerns all of its pages. */
@Component({
  selector: 'sh-main',
  providers: [PANEL_PROVIDERS, PageRights],
  template: '<sh-nav-bar [navTitle]="menu.navTitle()" [navList]="menu.navList()" />',
  imports: [NavBarComponent],
})
export class MainPage {
  protected readonly menu = inject(PanelMenu);
  private readonly account = inject(AccountService);
  private readonly current = inject(CurrentPanel); // fixes the panel before any of its pages exists
  private readonly destroyRef = inject(DestroyRef);
  private readonly firebase = inject(FirebaseService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly session = inject(SessionService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  constructor() {
    inject(PageRights);
    inject(NetworkService).listenForConnectionChanges();
    void this.initialize();
  }

  private async initialize(): Promise<void> {
    // Nobody may take this panel for the one that was open before.
    this.menu.navTitle.set('');
    this.menu.navList.set([]);
    const panel = await this.current.read();
    this.log.set({ serial: panel.id });
    this.menu.navTitle.set(panel.type === 'crow' ? panel.name : `${panel.name} (${panel.id})`);
    this.menu.navList.set(menuEntries(panel.key, panel.type, text => this.tp.transform(text)));
    await this.menu.checkIfConfirmed();
    this.watchContract(panel.id);
    await this.checkIfCustomer();
  }

  /** Whichever page is open: nobody shall trust a system that is no longer looked after. */
  private watchContract(id: string): void {
    if (this.destroyRef.destroyed) return;
    void this.logger.watchSystem(id);
    this.destroyRef.onDestroy(() => void this.logger.systemUnsub(id));
  }

  /** Customers of an alarm company get its messages; also those who become one while the menu is open. */
  private async checkIfCustomer(): Promise<void> {
    const user = await this.account.current();
    if (!user) return;
    this.firebase
      .watchCustomer(user.email)
      .pipe(takeUntilDestroyed(this.destroyRef), takeUntil(this.session.ended))
      .subscribe({
        next: customer => {
          void this.store.set('isCustomer', customer ?? null);
          if (customer) this.menu.enableNavItem('messages');
        },
        error: error => {
          void this.store.set('isCustomer', null);
          void this.logger.handleError(error);
        },
      });
  }
}
