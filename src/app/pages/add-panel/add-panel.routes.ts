import type { Routes } from '@angular/router';

/** The ways to add a system to the own list. */
export const addPanelRoutes: Routes = [
  { path: '', pathMatch: 'full', loadComponent: () => import('./add-panel.page.ts').then(({ AddPanelPage }) => AddPanelPage) },
  { path: 'crow-add-panel', loadComponent: () => import('./crow-add-panel.page.ts').then(({ CrowAddPanelPage }) => CrowAddPanelPage) },
  { path: 'basic-add-panel', loadComponent: () => import('./basic-add-panel.page.ts').then(({ BasicAddPanelPage }) => BasicAddPanelPage) },
  { path: 'tyco-add-panel', loadComponent: () => import('./tyco-add-panel.page.ts').then(({ TycoAddPanelPage }) => TycoAddPanelPage) },
  { path: 'invitation', loadComponent: () => import('#pages/invitation/invitation.page').then(({ InvitationPage }) => InvitationPage) },
];
