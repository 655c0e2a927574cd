import type { Routes } from '@angular/router';

/** Windows that the page opens. Their own addresses lead to the page. */
const MODALS = ['keypad-edit', 'access-control', 'edit-access-control', 'remove-ac', 'add-ac', 'ajax-edit-device', 'ajax-add-device'];

export const keypadsRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./keypads.page.ts').then(({ KeypadsPage }) => KeypadsPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
  { path: 'access-control/:modal', redirectTo: '' },
];
