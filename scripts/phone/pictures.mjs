// Icon and splash screen: the brand's sign on the colour of its bars.
import { Resvg } from '@resvg/resvg-js';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateSync } from 'node:zlib';

const root = join(import.meta.dirname, '../..');
/** Of the sign in the drawing of the logo. */
const CENTRE = 70;
const SIDE = 120;

const only = (text, pattern) => {
  const found = pattern.exec(text)?.[1];
  if (!found) throw new Error(`The brand's art or colours have changed: nothing fits ${pattern}`);
  return found;
};

export function artOf(brand) {
  const logo = readFileSync(join(root, 'src/brand-art', brand, 'dark-logo.svg'), 'utf8');
  const colours = readFileSync(join(root, 'src/styles/tokens.css'), 'utf8');
  const selector = brand === 'norvane' ? ':root' : `:root\\[data-brand='${brand}'\\]`;
  return { sign: only(logo, /(<g .*?<\/g>)/s), ground: only(colours, new RegExp(`^${selector} \\{\\s*--app-bar: (#\\w{6});`, 'm')) };
}

/** The sign takes `share` of the picture's side. */
function render({ sign }, size, share, ground = '') {
  const side = SIDE / share;
  const start = CENTRE - side / 2;
  const back = ground && `<rect x="${start}" y="${start}" width="${side}" height="${side}" fill="${ground}"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${start} ${start} ${side} ${side}">${back}${sign}</svg>`;
  return new Resvg(svg, { fitTo: { mode: 'width', value: size } }).render();
}

export const signAlone = (art, size, share) => render(art, size, share).asPng();

/** Apple refuses icons with an alpha channel, and Resvg writes no others. */
export function signOnGround(art, size, share) {
  const rgba = render(art, size, share, art.ground).pixels;
  const rows = Buffer.alloc(size * (1 + size * 3)); // a row begins with its filter: none
  for (let row = 0, from = 0, to = 0; row < size; row++) {
    to++;
    for (let column = 0; column < size; column++, from += 4, to += 3) rgba.copy(rows, to, from, from + 3);
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header.set([8, 2], 8); // bits of a colour; red, green and blue
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))]);
}

function chunk(type, data) {
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}
