import { Injector, inject } from '@angular/core';
import { RedirectCommand, Router, type CanActivateFn } from '@angular/router';
import { AccountService } from '#core/accounts/account.service';
import { panelPath } from '#core/accounts/panel-key';
import { SessionService } from '#core/accounts/session.service';

/** Only who has signed in since the app was started, whatever the history or an address says. Begins what goes on while they are signed in. */
export const isSignedIn: CanActivateFn = async () => {
  const [injector, router] = [inject(Injector), inject(Router)];
  if (!(await inject(AccountService).current())) return new RedirectCommand(router.parseUrl('/login'), { replaceUrl: true });
  void import('./session-watch.ts').then(({ SessionWatch }) => injector.get(SessionWatch).resume()).catch(() => undefined);
  return true;
};

/** Leads to a page of the open panel, or to the list of systems when none is open. */
export const toOpenPanel =
  (page: string): CanActivateFn =>
  async () => {
    const router = inject(Router);
    const panel = await inject(SessionService).openPanel();
    return new RedirectCommand(router.parseUrl(panel ? panelPath(panel.key, page) : '/start-panel'), { replaceUrl: true });
  };
