import type { Routes } from '@angular/router';

/** Modals that the page opens. Without what it gives them they are nothing: their addresses lead to the page. */
const MODALS = ['zone-edit', 'ajax-device', 'ajax-edit-device', 'ajax-add-device'];

export const zonesRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./zones.page.ts').then(({ ZonesPage }) => ZonesPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
];
