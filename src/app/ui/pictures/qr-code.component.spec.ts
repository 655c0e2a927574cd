import { Resvg } from '@resvg/resvg-js';
import decode from 'jsqr';
import { appear, enterPage, told } from '#testing/page';
import { QrCodeComponent } from './qr-code.component.ts';

it.each([
  ['L', 'invitation-cabin'],
  ['L', 'dGhlIGxvbmdlc3QgdGV4dA=='.repeat(14)],
  ['H', '100001'],
] as const)('another phone reads what the code holds: %s, %s', async (level, text) => {
  const page = await enterPage(QrCodeComponent, { inputs: { text, level } });
  const { outerHTML } = await appear(page, 'svg');
  const { width, height, pixels } = new Resvg(outerHTML.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"'), {
    fitTo: { mode: 'width', value: 300 },
  }).render();
  expect(decode(new Uint8ClampedArray(pixels), width, height, { inversionAttempts: 'dontInvert' })?.data).toBe(text);
  expect([page.outerHTML, JSON.stringify(told().log)].join()).not.toContain(text);
});
