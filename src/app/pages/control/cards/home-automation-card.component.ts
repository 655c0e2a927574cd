import { Component } from '@angular/core';
import { DashboardCardComponent } from './dashboard-card.component.ts';

@Component({
  selector: 'app-home-automation-card',
  template: '<app-dashboard-card heading="HOME_AUTOMATION" icon="alarm" page="options/scheduler" isHeldByIcon />',
  imports: [DashboardCardComponent],
})
export class HomeAutomationCardComponent {}
