import { addIcons } from 'ionicons';

/** Every icon the app shows. The build copies the SVG files to svg/, so that none weighs on the first screen. */
const NAMES = ['lock-closed', 'lock-open', 'home'] as const;

export type IconName = (typeof NAMES)[number];

addIcons(Object.fromEntries(NAMES.map(name => [name, `svg/${name}.svg`])));
