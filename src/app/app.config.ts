import { inject, provideAppInitializer, type ApplicationConfig } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { provideIonicAngular } from '@ionic/angular/provide';
import { SETTINGS } from '#platform/settings';
import { TranslateService } from '#core/translate.service';
import '#ui/icons';
import { routes } from './app.routes.ts';

document.documentElement.dataset['brand'] = SETTINGS.brand;
const wantsCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;

export const appConfig: ApplicationConfig = {
  providers: [
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    // Texts in toasts and alerts are escaped by core/markup.ts, which may make them bold.
    provideIonicAngular({
      mode: 'md',
      rippleEffect: false,
      toggleOnOffLabels: true,
      animated: !wantsCalm,
      useSetInputAPI: true,
      innerHTMLTemplatesEnabled: true,
    }),
    provideRouter(routes),
    provideAppInitializer(() => inject(TranslateService).use()),
  ],
};
