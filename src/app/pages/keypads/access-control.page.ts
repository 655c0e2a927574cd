import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { latestOf } from '#core/reading/load';
import { Modals, ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { AjaxAccessControlEntity } from '#panel/hub/hub-records';
import { OpenHub } from '#panel/hub/open-hub';
import { cardPicture } from './card-step.component.ts';
import type { Cards } from './cards.service.ts';
import { EditAccessControlPage } from './edit-access-control.page.ts';

/** Whose a card or tag is, and whether keypads take it. */
@Component({
  selector: 'app-access-control',
  template: `
    @let its = latest();
    <app-modal-frame [heading]="its.name">
      @if (rights.isMaster() && rights.canChange()) {
        <ion-button slot="bar" [attr.aria-label]="'SETTINGS' | tp" (click)="editAc()"
          ><ion-icon slot="icon-only" name="settings-outline" aria-hidden="true"
        /></ion-button>
      }
      <div class="page-body">
        <ng-container *appLoaded="cards().cards; also: [cards().users]">
          <div class="spotlight"><app-device-picture style="--picture-size: 136px" [address]="pictureOf(its.cardType, its.color)" /></div>
          <ion-card>
            <dl class="facts">
              <div>
                <ion-icon name="person-outline" aria-hidden="true" />
                <dt>{{ 'USER' | tp }}</dt>
                <dd>{{ cards().holderOf(its) }}</dd>
              </div>
              <div [class.is-armed]="!its.enabled">
                <ion-icon name="filter-circle-outline" aria-hidden="true" />
                <dt>{{ 'ACTIVE' | tp }}</dt>
                <dd>{{ (its.enabled ? 'YES' : 'NO') | tp }}</dd>
              </div>
            </dl>
          </ion-card>
        </ng-container>
      </div>
    </app-modal-frame>
  `,
  imports: [DevicePictureComponent, IonButton, IonCard, IonIcon, LoadedDirective, ModalFrameComponent, TranslatePipe],
})
export class AccessControlPage {
  /** Answers when the card was removed: "SUCCESS" with it at a keypad, "DEVICE_DELETED" without. */
  readonly own = ownModal<'SUCCESS' | 'DEVICE_DELETED'>();
  private readonly modals = inject(Modals);
  protected readonly rights = inject(OpenHub).rights;

  readonly cards = input.required<Cards>();
  readonly card = input.required<AjaxAccessControlEntity>();

  protected readonly latest = latestOf(() => this.cards().cards, this.card);
  protected readonly pictureOf = cardPicture;

  protected async editAc(): Promise<void> {
    const answer = await this.modals.open(EditAccessControlPage, { cards: this.cards(), card: this.latest() }, { cssClass: 'mini-modal' });
    if (answer) await this.own.close(answer);
  }
}
