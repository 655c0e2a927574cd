import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonText } from '@ionic/angular/ion-text';
import { delay, filter, map, take } from 'rxjs';
import { fetchAhead } from '#platform/fetch-ahead';
import { Device } from '#platform/phone/device';
import { AccountService } from '#core/accounts/account.service';
import { FcmNotificationService } from '#core/push/fcm-notification.service';
import { AppLog } from '#core/records/app-log';
import { Navigation } from '#core/screen/navigation';
import { LogoutService } from '#core/signed-in/logout.service';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { plain } from '#core/texts/utils.service';
import { SearchNamesDirective } from '#ui/fields/search-names.directive';
import { PageHeaderComponent } from '#ui/frames/page-header.component';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { RenewingComponent } from '#ui/states/renewing.component';
import { HubLogin } from './hub-login.ts';
import { LastPanel } from './last-panel.ts';
import { PanelCardComponent, type PanelStatus } from './panel-card.component.ts';
import { hasContract, type PanelListEntry } from './panel-list-entry.ts';
import { PanelOpening } from './panel-opening.ts';
import { SystemsService } from './systems.service.ts';
import { TycoLogin } from './tyco-login.ts';
import { VendorAccess } from './vendor-access.ts';

/** Milliseconds that the list waits for the slower clouds: what comes later moves the systems under the finger. */
const PATIENCE = 1000;
/** Scripts for the page that a tap on a system opens. */
const FOLLOWING = [() => import('#shell/main.routes'), () => import('#pages/control/control.page'), () => import('#pages/control/cards/dashboard.component')];

/** All alarm systems of the user, of every vendor: the first page after the sign-in. */
@Component({
  selector: 'app-start-panel',
  templateUrl: './start-panel.page.html',
  styleUrl: './start-panel.page.css',
  providers: [HubLogin, LastPanel, PanelOpening, TycoLogin, SystemsService, VendorAccess],
  imports: [
    IonButton,
    IonCard,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonRefresher,
    IonRefresherContent,
    IonSearchbar,
    IonSpinner,
    IonText,
    LoadFailedComponent,
    NgTemplateOutlet,
    PageHeaderComponent,
    PanelCardComponent,
    RenewingComponent,
    SearchNamesDirective,
    TranslatePipe,
  ],
})
export class StartPanelPage {
  private readonly access = inject(VendorAccess);
  private readonly account = inject(AccountService);
  private readonly fcmNotificationService = inject(FcmNotificationService);
  private readonly logoutService = inject(LogoutService);
  private readonly modals = inject(VendorModals);
  private readonly navigation = inject(Navigation);
  protected readonly opening = inject(PanelOpening);
  protected readonly systems = inject(SystemsService);

  protected readonly keyboardIsVisible = signal(false);
  protected readonly searchText = signal('');
  protected readonly found = computed(() => {
    const wanted = plain(this.searchText());
    return this.systems.list()?.filter(({ name, mac }) => plain(name).includes(wanted) || plain(mac).includes(wanted));
  });

  private readonly isResuming = signal(true);
  private readonly isPatient = toSignal(
    toObservable(this.systems.list).pipe(
      filter(list => !!list?.length),
      delay(PATIENCE),
      map(() => false),
    ),
    { initialValue: true },
  );
  protected readonly isWaiting = computed(() => this.isResuming() || (this.systems.isLoading() && (this.isPatient() || !this.systems.list()?.length)));

  /** The ids of all systems. When they change, the phone registers anew for their alarms. Undefined until all clouds have answered or failed. */
  private readonly known = computed(() => {
    const systems = this.systems.list()?.map(({ mac }) => mac);
    return this.systems.isLoading() ? undefined : String(systems?.sort());
  });

  constructor() {
    const destroyRef = inject(DestroyRef);
    destroyRef.onDestroy(inject(Device).onKeyboard(isVisible => this.keyboardIsVisible.set(isVisible)));
    destroyRef.onDestroy(() => this.known() === undefined && void this.fcmNotificationService.register()); // people left before the list was complete
    inject(AppLog).set({ serial: null });
    void inject(LastPanel) // before `load`, which stores a token: without one the app has just started
      .resume()
      .then(() => this.isResuming.set(false));
    this.systems.load();
    toObservable(this.isWaiting)
      .pipe(
        filter(isWaiting => !isWaiting),
        take(1),
        delay(500), // after what the list itself still needs
      )
      .subscribe(() => void fetchAhead(...FOLLOWING));
    toObservable(this.known)
      .pipe(filter(known => known !== undefined))
      .subscribe(() => void this.fcmNotificationService.register());
  }

  protected statusOf(system: PanelListEntry): PanelStatus | undefined {
    return hasContract(system) ? system.state || undefined : 'DEACTIVATED';
  }

  protected refresh(refresher: HTMLIonRefresherElement): void {
    this.access.reconsider();
    this.systems.load();
    setTimeout(() => void refresher.complete(), 400); // what is shown stays until there is something newer
  }

  protected async signInToCrow(): Promise<void> {
    const user = await this.account.current();
    if (user && (await this.modals.openCrowAuth(user))) this.systems.retry();
  }

  protected async navigateToAddPanel(): Promise<void> {
    await this.navigation.toRoot('/add-panel');
  }

  protected async logout(): Promise<void> {
    await this.logoutService.logout();
  }
}
