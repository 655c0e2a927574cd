import type { Routes } from '@angular/router';

/** Modals that the page opens: their addresses lead to it. */
const MODALS = ['access-code-settings', 'access-code-add-update'];

export const accessCodesRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./access-codes.page.ts').then(({ AccessCodesPage }) => AccessCodesPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
];
