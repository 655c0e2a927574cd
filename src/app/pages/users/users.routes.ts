import type { Routes } from '@angular/router';

/** Modals that the page opens and fills. Their own addresses lead to the page. */
const MODALS = ['user-edit', 'user-add', 'tyco-user-add', 'ajax-user-edit', 'invitation-info'];

export const usersRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./users.page.ts').then(({ UsersPage }) => UsersPage) },
  ...MODALS.map(path => ({ path, redirectTo: '' })),
];
