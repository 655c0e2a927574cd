import { Component, inject, signal } from '@angular/core';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Store } from '#platform/store';
import { Navigation } from '#core/screen/navigation';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { TitleFrameComponent } from '#ui/frames/title-frame.component';

/** How to get a system into the own list: as a Crow panel, or by an invitation to a system of any vendor. */
@Component({
  selector: 'app-add-panel',
  template: `
    <app-title-frame [heading]="'ADD_PANEL' | tp">
      @if (loading()) {
        <div class="blank"><ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" /></div>
      } @else {
        <div class="ways">
          <ion-card>
            @if (hasCrowToken()) {
              <ion-item id="basic-add-panel" button detail lines="none" (click)="navigateToBasicAdd()">
                <ion-icon slot="start" name="add-circle" color="secondary" aria-hidden="true" />
                <span class="way">{{ 'ADD_PANEL' | tp }}</span>
              </ion-item>
            } @else {
              <ion-item button detail lines="none" (click)="navigateToCrowAdd()">
                <ion-icon slot="start" name="add-circle" color="secondary" aria-hidden="true" />
                <span class="way">{{ 'ADD_PANEL_WITH_CROW' | tp }}</span>
              </ion-item>
            }
          </ion-card>
          <ion-card>
            <ion-item button detail lines="none" (click)="navigateToQrPinAdd()">
              <ion-icon slot="start" name="qr-code" color="secondary" aria-hidden="true" />
              <span class="way">{{ 'ADD_PANEL_WITH_QR_PIN' | tp }}</span>
            </ion-item>
          </ion-card>
          <ion-button id="back" expand="block" fill="clear" (click)="backButton()">{{ 'BACK' | tp }}</ion-button>
        </div>
      }
    </app-title-frame>
  `,
  styleUrl: './add-panel.css',
  imports: [IonButton, IonCard, IonIcon, IonItem, IonSpinner, TitleFrameComponent, TranslatePipe],
})
export class AddPanelPage implements ViewWillEnter {
  private readonly navigation = inject(Navigation);
  private readonly store = inject(Store);

  protected readonly loading = signal(true);
  /** The user is signed in to the Crow cloud: then the form needn't ask for that password. */
  protected readonly hasCrowToken = signal(false);

  async ionViewWillEnter(): Promise<void> {
    this.hasCrowToken.set(!!(await this.store.get('access_token')));
    this.loading.set(false);
  }

  protected async navigateToBasicAdd(): Promise<void> {
    await this.navigation.toRoot('/add-panel/basic-add-panel');
  }

  protected async navigateToCrowAdd(): Promise<void> {
    await this.navigation.toRoot('/add-panel/crow-add-panel');
  }

  protected async navigateToQrPinAdd(): Promise<void> {
    await this.navigation.toRoot('/add-panel/invitation');
  }

  protected async backButton(): Promise<void> {
    await this.navigation.toRoot('/start-panel');
  }
}
