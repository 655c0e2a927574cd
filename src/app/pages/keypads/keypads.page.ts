import { Component, inject, signal, viewChild } from '@angular/core';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { PanelType } from '#core/records/stored-values';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { CurrentPanel } from '#panel/current-panel';
import { LostPanelComponent } from '#panel/lost-panel.component';
import { CrowKeypadsComponent } from './crow-keypads.component.ts';
import { HubKeypadsComponent } from './hub-keypads.component.ts';

/** The keypads of the open panel, and for a hub the cards and tags that they read. A PowerManage panel tells of none. */
@Component({
  selector: 'app-keypads',
  template: `
    <app-page-frame [reload]="refresh">
      <app-lost-panel />
      @switch (type()) {
        @case ('crow') {
          <app-crow-keypads #list />
        }
        @case ('ajax') {
          <app-hub-keypads #list />
        }
        @case ('tyco') {
          <div class="blank"><ion-icon name="keypad-outline" aria-hidden="true" />{{ 'NO_KEYPAD_ADDED' | tp }}</div>
        }
      }
    </app-page-frame>
  `,
  imports: [CrowKeypadsComponent, HubKeypadsComponent, IonIcon, LostPanelComponent, PageFrameComponent, TranslatePipe],
})
export class KeypadsPage implements ViewWillEnter {
  private readonly current = inject(CurrentPanel);

  protected readonly type = signal<PanelType | undefined>(undefined);
  private readonly list = viewChild<{ reload(): Promise<void> }>('list');

  async ionViewWillEnter(): Promise<void> {
    const isBack = !!this.type();
    this.type.set((await this.current.read()).type);
    if (isBack) await this.refresh();
  }

  protected readonly refresh = async (): Promise<void> => this.list()?.reload();
}
