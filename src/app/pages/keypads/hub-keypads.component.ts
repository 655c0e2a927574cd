import { Component, DestroyRef, computed, effect, inject, untracked, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { pause } from '#platform/pause';
import { hasFailed, valueOf } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { hubPicture } from '#ui/pictures/device-pictures';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { DeviceMarksComponent } from '#panel/devices/device-marks.component';
import { DeviceViews } from '#panel/devices/device-views';
import type { AjaxAccessControlEntity, AjaxDevice } from '#panel/hub/hub-records';
import { loadOfHub } from '#panel/hub/load-of-hub';
import { OpenHub } from '#panel/hub/open-hub';
import { cardPicture } from './card-step.component.ts';
import { Cards } from './cards.service.ts';

/** Milliseconds until the hub's cloud lists a new card. */
const LISTED = 4000;
const LOOK = { cssClass: 'mini-modal' };

/** A hub's keypads, and the cards and tags that they read. */
@Component({
  selector: 'app-hub-keypads',
  templateUrl: './hub-keypads.component.html',
  providers: [Cards],
  imports: [DeviceMarksComponent, DevicePictureComponent, IonCard, IonIcon, IonItem, IonLabel, IonSpinner, LoadedDirective, TranslatePipe],
})
export class HubKeypadsComponent implements OnInit {
  private readonly destroyRef = inject(DestroyRef);
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  protected readonly service = inject(Cards);
  private readonly tp = inject(TranslatePipe);
  protected readonly views = inject(DeviceViews);

  protected readonly rights = this.hub.rights;
  protected readonly keypads = loadOfHub<AjaxDevice[]>(show => this.hub.devices(({ deviceType }) => !!deviceType?.toLowerCase().includes('keypad'), { show }));
  protected readonly rooms = loadOfHub(() => this.hub.rooms());
  private readonly hubReading = loadOfHub(() => this.hub.hub());

  /** Only this type reads cards. */
  private readonly readsCards = computed(() => !!valueOf(this.keypads)?.some(({ deviceType }) => deviceType.toLowerCase() === 'keypadplus'));
  /** Such a keypad must be there when there are cards, also when the keypads couldn't be read. */
  protected readonly nfcKeypadAvailable = computed(() => this.readsCards() || (hasFailed(this.keypads.state()) && !!valueOf(this.service.cards)?.length));

  protected readonly pictureOf = ({ deviceType, color }: AjaxDevice) => hubPicture(deviceType, color);
  protected readonly cardPictureOf = ({ cardType, color }: AjaxAccessControlEntity) => cardPicture(cardType, color);

  constructor() {
    // Reads the cards as soon as a keypad reads cards, also one that is added later. A hub without one refuses to list any.
    effect(() => {
      if (this.readsCards()) untracked(() => void this.service.cards.run());
    });
  }

  ngOnInit(): void {
    void this.reload();
  }

  async reload(): Promise<void> {
    const readings = [this.rooms, this.hubReading, this.service.users].map(reading => reading.run());
    await Promise.all([this.readKeypads(), ...readings]);
  }

  private async readKeypads(): Promise<void> {
    const wereRead = this.readsCards();
    await this.keypads.run();
    if ((wereRead && this.readsCards()) || hasFailed(this.keypads.state())) await this.service.cards.run();
  }

  protected roomOf({ roomId }: AjaxDevice): string {
    return valueOf(this.rooms)?.find(({ id }) => id === roomId)?.roomName ?? '';
  }

  protected async editKeypad(keypad: AjaxDevice): Promise<void> {
    await this.views.show(keypad, this.keypads, this.rooms);
  }

  protected async addKeypad(): Promise<void> {
    await this.views.add(this.keypads, this.rooms);
  }

  /** For a new card or tag. */
  protected async presentEditAccessControl(): Promise<void> {
    const { NewAccessControlPage } = await import('./new-access-control.page.ts');
    if (!(await this.modals.open(NewAccessControlPage, { cards: this.service }, LOOK))) return;
    this.logger.showToast(`${this.tp.transform('RELOAD_DEV')}...`);
    await pause(LISTED);
    if (!this.destroyRef.destroyed) await this.service.cards.run();
  }

  protected async presentAccessControlPage(card: AjaxAccessControlEntity): Promise<void> {
    const { AccessControlPage } = await import('./access-control.page.ts');
    if (await this.modals.open(AccessControlPage, { cards: this.service, card }, LOOK)) this.service.forget(card.id);
  }
}
