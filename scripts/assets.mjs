// Renders the brands' drawings and the flags into the pictures that the app shows. Does nothing when they are there.
import { Resvg } from '@resvg/resvg-js';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

const root = join(import.meta.dirname, '..');
const FLAGS = { en: 'gb', hu: 'hu', no: 'no', se: 'se' };

function render(svg, png, scale = 1) {
  if (existsSync(png) && statSync(png).mtimeMs >= statSync(svg).mtimeMs) return;
  mkdirSync(dirname(png), { recursive: true });
  const drawing = new Resvg(readFileSync(svg, 'utf8'), { fitTo: { mode: 'zoom', value: scale } });
  writeFileSync(png, drawing.render().asPng());
}

const art = join(root, 'src/brand-art');
for (const brand of readdirSync(art)) {
  for (const file of readdirSync(join(art, brand))) render(join(art, brand, file), join(root, 'src/assets/images', brand, `${basename(file, '.svg')}.png`));
}
for (const [language, country] of Object.entries(FLAGS)) {
  render(join(root, 'node_modules/flag-icons/flags/4x3', `${country}.svg`), join(root, 'src/assets/lang_flags', `${language}.png`), 0.25);
}
