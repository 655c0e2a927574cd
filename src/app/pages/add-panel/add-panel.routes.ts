import type { Routes } from '@angular/router';

/** The ways to add a system to the own list. Addresses of modals lead to the page that opens them, other ones to the choice. */
export const addPanelRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./add-panel.page.ts').then(({ AddPanelPage }) => AddPanelPage) },
  { path: 'crow-add-panel', loadComponent: () => import('./crow-add-panel.page.ts').then(({ CrowAddPanelPage }) => CrowAddPanelPage) },
  { path: 'basic-add-panel', loadComponent: () => import('./basic-add-panel.page.ts').then(({ BasicAddPanelPage }) => BasicAddPanelPage) },
  { path: 'tyco-add-panel', loadComponent: () => import('./tyco-add-panel.page.ts').then(({ TycoAddPanelPage }) => TycoAddPanelPage) },
  { path: 'invitation', loadComponent: () => import('#pages/invitation/invitation.page').then(({ InvitationPage }) => InvitationPage) },
  ...['panel-name', 'ajax-add'].map(path => ({ path: `invitation/${path}`, redirectTo: 'invitation' })),
  { path: '**', redirectTo: '' }, // the app's own last route would ask people to sign in
];
