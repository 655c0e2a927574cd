import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { takeUntil } from 'rxjs';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { SessionService, type OpenPanel } from '#core/accounts/session.service';
import { AppLog } from '#core/records/app-log';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';
import { NetworkService } from '#core/screen/network.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { SdkService } from '#sdk/sdk.service';
import { CurrentPanel, type PanelOf } from '#panel/current-panel';
import { readCrowPanel } from '#panel/lost-panel';
import { PanelMenu } from '#panel/panel-menu';
import { PANEL_PROVIDERS } from '#panel/providers';
import { entryOf, menuEntries } from './menu-entries.ts';
import { NavBarComponent } from './nav-bar.component.ts';
import { PageRights } from './page-rights.ts';

/** The open panel: its menu, and what concerns all of its pages. */
@Component({
  selector: 'sh-main',
  providers: [PANEL_PROVIDERS, PageRights],
  template: '<sh-nav-bar [navTitle]="navTitle()" [home]="current.name()" [navList]="menu.navList()" />',
  imports: [NavBarComponent],
})
export class MainPage {
  protected readonly menu = inject(PanelMenu);
  private readonly account = inject(AccountService);
  protected readonly current = inject(CurrentPanel); // fixes the panel before any of its pages exists
  private readonly destroyRef = inject(DestroyRef);
  private readonly firebase = inject(FirebaseService);
  private readonly log = inject(AppLog);
  private readonly logger = inject(LoggerService);
  private readonly session = inject(SessionService);
  private readonly router = inject(Router);
  private readonly sdk = inject(SdkService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  private readonly panel = signal<OpenPanel | undefined>(undefined);
  protected readonly navTitle = computed(() => {
    const panel = this.panel();
    return panel?.type === 'crow' ? this.current.name() : panel ? `${this.current.name()} (${panel.id})` : '';
  });

  constructor() {
    inject(PageRights);
    inject(NetworkService).listenForConnectionChanges();
    void this.initialize();
  }

  private async initialize(): Promise<void> {
    // The menu still holds the entries of the panel that was open before.
    this.menu.navList.set([]);
    const panel = await this.current.read();
    this.log.set({ serial: panel.id });
    this.panel.set(panel);
    if (panel.type === 'crow' && entryOf(this.router.url) !== 'control') this.readName(panel.crow).catch(error => this.logger.handleError(error));
    const wasCustomer = !!(await this.store.get('isCustomer'));
    this.menu.navList.set(menuEntries(panel.key, panel.type, text => this.tp.transform(text)));
    if (wasCustomer) this.menu.enableNavItem('messages'); // coming later, it would push the others from under a finger
    await this.menu.checkIfConfirmed();
    this.watchContract(panel.id);
    await this.checkIfCustomer();
  }

  /** The panel may have got another name since it was opened from the list. The control page reads that by itself. */
  private async readName(crow: PanelOf<'crow'>['crow']): Promise<void> {
    const { name } = await readCrowPanel(this.sdk, crow);
    if (name) this.current.name.set(name);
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
