import type { Routes } from '@angular/router';

/** Modals that the page opens: their addresses lead to it. */
const MODALS = ['keypad-edit', 'access-control', 'edit-access-control', 'remove-ac', 'add-ac', 'ajax-edit-device', 'ajax-add-device'];

export const keypadsRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./keypads.page.ts').then(({ KeypadsPage }) => KeypadsPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
  { path: 'access-control/:modal', redirectTo: '' },
];
