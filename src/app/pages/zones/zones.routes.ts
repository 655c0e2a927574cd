import type { Routes } from '@angular/router';

/** Windows that the page opens. Their own addresses lead to the page, because without it they have nothing to show. */
const MODALS = ['zone-edit', 'ajax-device', 'ajax-edit-device', 'ajax-add-device'];

export const zonesRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./zones.page.ts').then(({ ZonesPage }) => ZonesPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
];
