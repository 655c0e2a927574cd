// Makes the pictures that the app shows out of drawings: of the brands, the flags and the devices. Does nothing when they are there.
import { Resvg } from '@resvg/resvg-js';
import { encode } from 'jpeg-js';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { CROW_DEVICES, POWERMANAGE_DEVICES } from './device-pictures.mjs';

const root = join(import.meta.dirname, '..');
const FLAGS = { en: 'gb', hu: 'hu', no: 'no', se: 'se' };

const FORMS = {
  '.svg': svg => svg,
  '.png': (svg, scale) => new Resvg(svg, { fitTo: { mode: 'zoom', value: scale } }).render().asPng(),
  '.jpg': (svg, scale) => {
    const { width, height, pixels } = new Resvg(svg, { fitTo: { mode: 'zoom', value: scale }, background: '#ffffff' }).render();
    return encode({ width, height, data: pixels }, 90).data;
  },
};

function make(drawing, picture, scale = 1) {
  if (existsSync(picture) && statSync(picture).mtimeMs >= statSync(drawing).mtimeMs) return;
  mkdirSync(dirname(picture), { recursive: true });
  writeFileSync(picture, FORMS[extname(picture)](readFileSync(drawing, 'utf8'), scale));
}

/** What each brand has; without one of them it would look like another, or not at all. */
const PICTURES = ['logo', 'wavy-s', 'wavy-m', 'wavy-l'].flatMap(name => [`${name}.svg`, `dark-${name}.svg`]);
const COLOURS = { norvane: [':root {', 'body.darkTheme {'] };

function checkBrand(brand, pictures) {
  const holds = (file, text) => readFileSync(join(root, file), 'utf8').includes(text);
  const colours = COLOURS[brand] ?? [`:root[data-brand='${brand}'] {`, `:root[data-brand='${brand}'] body.darkTheme {`];
  const missing = [
    ...PICTURES.filter(file => !pictures.includes(file)).map(file => `src/brand-art/${brand}/${file}`),
    ...colours.filter(rule => !holds('src/styles/tokens.css', `\n${rule}`)).map(rule => `"${rule} … }" in src/styles/tokens.css`),
    ...(holds('src/app/platform/brands.ts', `  ${brand}: {`) ? [] : [`a row in src/app/platform/brands.ts`]),
  ];
  if (!missing.length) return;
  console.error(`The brand "${brand}" lacks:\n  ${missing.join('\n  ')}`);
  process.exit(1);
}

const art = join(root, 'src/brand-art');
for (const brand of readdirSync(art)) {
  checkBrand(brand, readdirSync(join(art, brand)));
  for (const file of readdirSync(join(art, brand))) make(join(art, brand, file), join(root, 'src/assets/images', brand, `${basename(file, '.svg')}.png`));
}
for (const [language, country] of Object.entries(FLAGS)) {
  make(join(root, 'node_modules/flag-icons/flags/4x3', `${country}.svg`), join(root, 'src/assets/lang_flags', `${language}.png`), 0.25);
}

const device = name => join(root, 'src/device-art', `${name}.svg`);
const images = join(root, 'src/assets/images');
make(device('no-image'), join(images, 'no_image.png'), 2);
for (const [type, name] of Object.entries(CROW_DEVICES)) make(device(name), join(images, 'devices', `${type}.jpg`), 2);
for (const [drawing, names] of Object.entries(POWERMANAGE_DEVICES)) {
  for (const name of names) make(device(drawing), join(images, 'devices/tyco', `${name}.svg`));
}
