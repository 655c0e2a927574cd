import type { Routes } from '@angular/router';

/** Windows that the page opens. Their own addresses lead to the page. */
const MODALS = ['access-code-settings', 'access-code-add-update'];

export const accessCodesRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./access-codes.page.ts').then(({ AccessCodesPage }) => AccessCodesPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
];
