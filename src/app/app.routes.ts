import type { Routes } from '@angular/router';

/** Other parts navigate by these paths. The first that fits wins. */
export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'login' },
  { path: '**', redirectTo: 'login' },
];
