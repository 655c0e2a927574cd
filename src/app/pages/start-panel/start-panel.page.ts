import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { ViewWillEnter } from '@ionic/angular/common';
import { Documents } from '#platform/documents';
import { Store } from '#platform/store';
import { load } from '#core/load';
import { LoggerService } from '#core/logger.service';
import { LogoutService } from '#core/logout.service';
import { Navigation } from '#core/navigation';
import { buildPanelKey, panelPath } from '#core/panel-key';
import type { SystemRecord } from '#core/records';
import type { PanelType } from '#core/stored-values';
import { TranslatePipe } from '#core/translate.pipe';
import { LoadFailedComponent } from '#ui/load-failed.component';

/** The user's systems as the back office knows them. */
@Component({
  selector: 'app-start-panel',
  templateUrl: './start-panel.page.html',
  imports: [IonButton, IonCard, IonContent, IonHeader, IonItem, IonSpinner, IonTitle, IonToolbar, LoadFailedComponent, TranslatePipe],
})
export class StartPanelPage implements ViewWillEnter {
  private readonly documents = inject(Documents);
  private readonly logger = inject(LoggerService);
  private readonly logoutService = inject(LogoutService);
  private readonly navigation = inject(Navigation);
  private readonly store = inject(Store);

  protected readonly systems = load(
    () => this.list(),
    error => void this.logger.handleError(error),
  );

  ionViewWillEnter(): void {
    void this.systems.run();
  }

  private async list() {
    const { email = '' } = (await this.store.get('user')) ?? {};
    const records = await this.documents.find<SystemRecord>('Systems', { where: [['activeUsers', 'array-contains', email]] });
    return records.map(({ id, serialNumber, contractState, vendorName, users }) => ({
      id,
      serialNumber,
      isOpen: contractState === 'Accepted',
      type: vendorName?.toLowerCase() as PanelType,
      name: users?.find(user => user.email === email)?.panelName ?? serialNumber,
    }));
  }

  protected async open(system: { name: string; type: PanelType; serialNumber: string }): Promise<void> {
    await this.navigation.toRoot(panelPath(buildPanelKey(system.name, system.type, system.serialNumber)));
  }

  protected async logout(): Promise<void> {
    await this.logoutService.logout();
  }
}
