import { Component, inject } from '@angular/core';
import { IonReorderGroup } from '@ionic/angular/ion-reorder-group';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { CardOrder } from '../card-order.ts';
import { DashboardCard } from '../control-context.ts';
import { AccessRequestCardComponent } from './access-request-card.component.ts';
import { AlarmsCardComponent } from './alarms-card.component.ts';
import { CamerasCardComponent } from './cameras-card.component.ts';
import { EventsCardComponent } from './events-card.component.ts';
import { EverythingOkCardComponent } from './everything-ok-card.component.ts';
import { HomeAutomationCardComponent } from './home-automation-card.component.ts';
import { LastPictureCardComponent } from './last-picture-card.component.ts';
import { OutputsCardComponent } from './outputs-card.component.ts';
import { PanelOutputs } from './panel-outputs.ts';
import { PanelWarnings } from './panel-warnings.ts';
import { PanelZones } from './panel-zones.ts';
import { SensorsCardComponent } from './sensors-card.component.ts';
import { SmartLocksCardComponent } from './smart-locks-card.component.ts';
import { TroublesCardComponent } from './troubles-card.component.ts';
import { ZoneAlertsCardComponent } from './zone-alerts-card.component.ts';
import { ZwaveCardComponent } from './zwave-card.component.ts';

/** What is urgent, then the cards in the user's order. */
@Component({
  selector: 'app-dashboard',
  templateUrl: './dashboard.component.html',
  styleUrl: './dashboard.component.css',
  providers: [PanelOutputs, PanelWarnings, PanelZones],
  imports: [
    AccessRequestCardComponent,
    AlarmsCardComponent,
    CamerasCardComponent,
    EventsCardComponent,
    EverythingOkCardComponent,
    HomeAutomationCardComponent,
    IonReorderGroup,
    IonSpinner,
    LastPictureCardComponent,
    OutputsCardComponent,
    SensorsCardComponent,
    SmartLocksCardComponent,
    TranslatePipe,
    TroublesCardComponent,
    ZoneAlertsCardComponent,
    ZwaveCardComponent,
  ],
})
export class DashboardComponent {
  protected readonly order = inject(CardOrder);
  protected readonly Card = DashboardCard;

  protected async drop({ from, to, complete }: { from: number; to: number; complete: (data?: boolean) => void }): Promise<void> {
    complete(false); // Angular moves the card itself
    await this.order.move(from, to);
  }
}
