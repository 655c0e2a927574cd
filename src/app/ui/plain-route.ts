import type { Route } from '@angular/router';
import type { TextKey } from '#core/translate.service';

/** A page that isn't built yet: it shows its title. */
export const plain = (heading: TextKey, data: object = {}): Route => ({
  loadComponent: () => import('./plain.page.ts').then(({ PlainPage }) => PlainPage),
  data: { heading, ...data },
});
