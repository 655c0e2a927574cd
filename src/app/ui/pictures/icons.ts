import { setAssetPath as setPathOfIonic } from '@ionic/core/components';
import { setAssetPath } from 'ionicons/components';
import type * as pictures from 'ionicons/icons';

// Every icon of ionicons works by its name, like <ion-icon name="lock-closed" />. The build copies their files to svg/, so
// that none weighs on the first screen. Ionic holds an ion-icon of its own; whichever loads first serves the whole app.
setAssetPath(document.baseURI);
setPathOfIonic(document.baseURI);

type Dashed<Name> = Name extends `${infer First}${infer Rest}` ? `${First extends Lowercase<First> ? First : `-${Lowercase<First>}`}${Dashed<Rest>}` : Name;

/** For names in code: a misspelt one doesn't compile. */
export type IconName = Dashed<keyof typeof pictures>;
