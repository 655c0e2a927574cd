// The pictures of the products on the hub vendor's web site, here drawn.
import { Resvg } from '@resvg/resvg-js';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Call, Reply } from '../service.ts';

/** The first that is part of the product's name. */
const DRAWINGS: [product: RegExp, drawing: string][] = [
  [/^Hub/, 'hub'],
  [/^(kpp?|Keypad\w*)$/, 'keypad'],
  [/CamOutdoor/, 'camera-outdoor'],
  [/Cam/, 'motion-camera'],
  [/Curtain/, 'curtain'],
  [/MotionProtectOutdoor/, 'motion-outdoor'],
  [/Motion|Combi/, 'motion'],
  [/Door/, 'contact'],
  [/Glass/, 'glass-break'],
  [/Fire/, 'smoke'],
  [/Leaks/, 'flood'],
  [/Siren/, 'siren'],
  [/Button/, 'button'],
  [/SpaceControl/, 'keyfob'],
  [/Socket/, 'socket'],
  [/Light|Dimmer/, 'light'],
  [/Relay|Switch|Transmitter/, 'relay'],
  [/^Pass/, 'card'],
  [/^Tag/, 'tag'],
];
/** Colours of the case of a black device. */
const BLACK = { '#f5f7fa': '#3a4450', '#dfe5ec': '#4d5966', '#5d6b7c': '#aab5c1', '#b3becb': '#1d242c' };

/**
 * Returns undefined for a path or product it has no drawing for, which lets `hub` go on to its
 * 404.
 */
export function productPicture({ path }: Call): Reply | undefined {
  const [, product = '', color, scale] = /\/products\/(\w+?)_(white|black)@([12])x\.png$/.exec(path) ?? [];
  const drawing = DRAWINGS.find(([name]) => name.test(product))?.[1];
  if (!drawing) return undefined;
  const svg = readFileSync(join(import.meta.dirname, `../../src/device-art/${drawing}.svg`), 'utf8');
  // The drawings are in white. For black, colours listed in `BLACK` are swapped and the others
  // stay.
  const painted = color === 'black' ? svg.replace(/#\w{6}/g, found => BLACK[found as keyof typeof BLACK] ?? found) : svg;
  // The scale is a zoom factor, so 2 doubles width and height. Without system fonts the result
  // doesn't depend on what the machine has installed.
  return { type: 'image/png', body: new Resvg(painted, { fitTo: { mode: 'zoom', value: Number(scale) }, font: { loadSystemFonts: false } }).render().asPng() };
}
