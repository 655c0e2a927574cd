import { Injectable, inject } from '@angular/core';
import { RedirectCommand, Router, type CanActivateFn } from '@angular/router';

/** What the home-screen widget gives when it opens the app. */
export interface GivenByWidget {
  widgetId: string;
  email: string;
  password: string;
}

/** It holds a password, so it stays in memory, until the widget's page takes it: that may be after a sign-in. */
@Injectable({ providedIn: 'root' })
export class WidgetRequest {
  waiting?: Partial<GivenByWidget> | undefined;
}

/** Where an address leads that opened the app; undefined for all but the widget's. Google's way back comes here, too. */
export function pathOfWidget(address: string): string | undefined {
  return /^[^?#]+(\/widget-select(?:\?[^#]*)?)(?:#|$)/.exec(address)?.[1];
}

/** The address loses it before anything else reads that. */
export const takesWidgetRequest: CanActivateFn = ({ queryParams }) => {
  if (!Object.keys(queryParams).length) return true;
  inject(WidgetRequest).waiting = queryParams;
  return new RedirectCommand(inject(Router).parseUrl('/widget-select'), { replaceUrl: true });
};
