import { Component, DestroyRef, ElementRef, afterNextRender, afterRenderEffect, computed, inject, input, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonMenu } from '@ionic/angular/ion-menu';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { filter, map } from 'rxjs';
import { SETTINGS } from '#platform/settings';
import { SessionService } from '#core/accounts/session.service';
import { Unsaved } from '#core/changing/unsaved';
import { Navigation } from '#core/screen/navigation';
import { LogoutService } from '#core/signed-in/logout.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PageHeaderComponent } from '#ui/frames/page-header.component';
import type { NavItem } from '#panel/panel-menu';
import { entryOf } from './menu-entries.ts';

let count = 0;

/** The frame of an open panel: its menu beside the pages, or sliding in on a narrow screen. */
@Component({
  selector: 'sh-nav-bar',
  templateUrl: './nav-bar.component.html',
  styleUrl: './nav-bar.component.css',
  imports: [IonButtons, IonContent, IonHeader, IonIcon, IonMenu, IonMenuButton, IonRouterOutlet, IonSplitPane, IonToolbar, PageHeaderComponent, TranslatePipe],
})
export class NavBarComponent {
  readonly navTitle = input.required<string>();
  /** The home's name. */
  readonly home = input.required<string>();
  readonly navList = input.required<readonly NavItem[]>();

  private readonly logoutService = inject(LogoutService);
  private readonly navigation = inject(Navigation);
  private readonly router = inject(Router);
  private readonly session = inject(SessionService);
  private readonly unsaved = inject(Unsaved);
  private readonly menu = viewChild.required(IonMenu);
  private readonly list = viewChild.required(IonContent);
  private readonly entries = viewChild.required<ElementRef<HTMLElement>>('entries');
  private readonly header = viewChild.required(PageHeaderComponent);
  private readonly opener = viewChild.required<string, ElementRef<HTMLElement>>('opener', { read: ElementRef });

  /** When a panel is opened anew, its frame stands beside the old one for a moment, and each menu must know its own pages. */
  protected readonly id = `main-${++count}`;
  protected readonly version = SETTINGS.version;
  protected readonly isMenuOpen = signal(false);

  private hasChosen = false;

  private readonly address = toSignal(
    this.router.events.pipe(
      filter(event => event instanceof NavigationEnd),
      map(({ urlAfterRedirects }) => urlAfterRedirects),
    ),
    { initialValue: this.router.url },
  );
  /** Follows the address, so it is right however a page was reached. */
  protected readonly selected = computed(() => this.navList().find(({ id }) => id && id === entryOf(this.address())));

  constructor() {
    afterRenderEffect(() => this.selected() && void this.showSelected());
    const sizes = new ResizeObserver(() => void this.showSelected()); // a closed menu has no size
    afterNextRender(() => sizes.observe(this.entries().nativeElement));
    inject(DestroyRef).onDestroy(() => sizes.disconnect());
  }

  /** Scrolls a long menu to the entry. `scrollIntoView` would also move the pages beside a menu that slides in. */
  private async showSelected(): Promise<void> {
    const list = await this.list().getScrollElement();
    const entry = this.entries().nativeElement.querySelector('[aria-current]')?.getBoundingClientRect();
    const { top, bottom } = list.getBoundingClientRect();
    if (entry) list.scrollTop += Math.max(0, entry.bottom + 8 - bottom) - Math.max(0, top + 8 - entry.top);
  }

  /** A menu that still slides in can't be closed: who was quick to choose would keep it above the new page. */
  protected closeWhenChosen(): void {
    if (this.hasChosen) void this.menu().close();
  }

  /** A page that has a heading of its own, or placed the focus itself, keeps it. */
  protected nameNewPage(page: HTMLElement): void {
    if (document.activeElement === page) this.header().focus();
  }

  /** While the menu closes it keeps the focus from the new page. Without a new page, the focus goes back to the menu's button. */
  protected returnFocus(): void {
    const ownHeading = document.querySelector<HTMLElement>(`#${this.id} ion-router-outlet > :not(.ion-page-hidden) h1[tabindex="-1"]`);
    if (this.hasChosen) (ownHeading ?? this.header()).focus();
    else this.opener().nativeElement.shadowRoot?.querySelector('button')?.focus();
    this.hasChosen = false;
  }

  protected async open(event: Event, { id, url }: NavItem): Promise<void> {
    event.preventDefault();
    if (!(await this.unsaved.mayLeave())) return;
    this.hasChosen = this.isMenuOpen();
    void this.menu().close();
    if (id === 'switch-panel') await this.session.leavePanel();
    await this.navigation.toRoot(url);
  }

  protected async logout(): Promise<void> {
    if (!(await this.unsaved.mayLeave())) return;
    void this.menu().close();
    await this.logoutService.logout();
  }
}
