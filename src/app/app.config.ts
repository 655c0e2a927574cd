import { ErrorHandler, inject, provideAppInitializer, provideBrowserGlobalErrorListeners, type ApplicationConfig } from '@angular/core';
import { provideRouter, RouteReuseStrategy, withNavigationErrorHandler } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { SETTINGS } from '#platform/settings';
import { provideIonic } from './ionic.ts';
import { MissingScripts } from '#platform/missing-scripts';
import { TranslateService } from '#core/texts/translate.service';
import '#ui/pictures/icons';
import { routes } from './app.routes.ts';
import { UncaughtErrors } from './uncaught-errors.ts';

document.documentElement.dataset['brand'] = SETTINGS.brand;
const wantsCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;

export const appConfig: ApplicationConfig = {
  providers: [
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    // For codes in bold in toasts and alerts, whose texts core/texts/markup.ts escapes. But it also takes the chosen option of an `ion-select`
    // for HTML, unless its text stands in an element: so each `ion-select-option` holds a `<span>`.
    provideIonic({
      mode: 'md',
      rippleEffect: false,
      toggleOnOffLabels: true,
      animated: !wantsCalm,
      useSetInputAPI: true,
      innerHTMLTemplatesEnabled: true,
      focusManagerPriority: ['heading'], // screen readers tell which page has come; from an `ion-content` no key would lead into it
      hardwareBackButton: true, // in browsers nothing but a test presses it
    }),
    provideRouter(
      routes,
      withNavigationErrorHandler(({ error, url }) => inject(MissingScripts).notice(error, url)),
    ),
    { provide: ErrorHandler, useClass: UncaughtErrors },
    provideBrowserGlobalErrorListeners(),
    provideAppInitializer(() => inject(TranslateService).use()),
  ],
};
