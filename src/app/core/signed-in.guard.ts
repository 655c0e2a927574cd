import { inject } from '@angular/core';
import { RedirectCommand, Router, type CanActivateFn } from '@angular/router';
import { Store } from '#platform/store';

/** Nobody comes back after a logout, whatever the history still holds. */
export const isSignedIn: CanActivateFn = async () => {
  const router = inject(Router);
  return !!(await inject(Store).get('user')) || new RedirectCommand(router.parseUrl('/login'), { replaceUrl: true });
};
