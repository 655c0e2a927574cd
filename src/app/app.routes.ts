import type { Routes } from '@angular/router';
import { isSignedIn, toOpenPanel } from '#core/signed-in/signed-in.guard';
import { takesWidgetRequest } from '#core/signed-in/widget-request';
import { LoginPage } from './account/login.page.ts';
import type { Norvane1MigrationPage } from './account/migration/migration.page.ts';

/** Other parts navigate by these paths. The first that fits wins. Every start needs the sign-in page, so it comes with the app itself. */
export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'login' },
  { path: 'logout', pathMatch: 'full', redirectTo: 'login' },
  { path: 'login', component: LoginPage },
  { path: 'login/:routeTo', component: LoginPage },
  { path: 'main/:mac', canActivate: [isSignedIn], loadChildren: () => import('./shell/main.routes.ts').then(({ mainRoutes }) => mainRoutes) },
  {
    path: 'start-panel',
    canActivate: [isSignedIn],
    loadComponent: () => import('./pages/start-panel/start-panel.page.ts').then(({ StartPanelPage }) => StartPanelPage),
  },
  { path: 'start-panel/start-profile', redirectTo: 'start-profile' },
  {
    path: 'start-profile',
    canActivate: [isSignedIn],
    loadComponent: () => import('./pages/profile/start-profile.page.ts').then(({ StartProfilePage }) => StartProfilePage),
  },
  {
    path: 'add-panel',
    canActivate: [isSignedIn],
    loadChildren: () => import('./pages/add-panel/add-panel.routes.ts').then(({ addPanelRoutes }) => addPanelRoutes),
  },
  { path: 'registration', loadComponent: () => import('./account/registration.page.ts').then(({ RegistrationPage }) => RegistrationPage) },
  { path: 'sensors', canActivate: [isSignedIn, toOpenPanel('sensors')], children: [] },
  {
    path: 'widget-select',
    canActivate: [takesWidgetRequest, isSignedIn],
    loadComponent: () => import('./pages/widget/widget-select.page.ts').then(({ WidgetSelectPage }) => WidgetSelectPage),
  },
  {
    path: 'terms-and-conditions',
    loadComponent: () => import('./account/terms-and-conditions.page.ts').then(({ TermsAndConditionsPage }) => TermsAndConditionsPage),
  },
  { path: 'alarms', canActivate: [isSignedIn, toOpenPanel('alarms')], children: [] },
  { path: 'zwave', canActivate: [isSignedIn, toOpenPanel('zwave')], children: [] },
  {
    path: 'norvane1-migration',
    loadComponent: () => import('./account/migration/migration.page.ts').then(({ Norvane1MigrationPage }) => Norvane1MigrationPage),
    canDeactivate: [(page: Norvane1MigrationPage | null) => page?.mayLeave() ?? true],
  },
  { path: '**', redirectTo: 'login' },
];
