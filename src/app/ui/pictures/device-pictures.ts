import { outsideAddress } from '#platform/local-clouds';
import { SETTINGS } from '#platform/settings';

export const NO_IMAGE = 'assets/images/no_image.png';

/** The picture of a zone, an output or a keypad, by its type number. */
export const crowPicture = (type: number | string): string => `assets/images/devices/${type}.jpg`;

interface TycoDevice {
  device_type?: string | null | undefined;
  subtype?: string | null | undefined;
}

/** `model` is the panel's own. */
export function tycoPicture({ device_type, subtype }: TycoDevice, model?: string | null): string {
  const isModem = ['GSM', 'AOTA'].includes(device_type?.toUpperCase() ?? '');
  const name = device_type === 'CONTROL_PANEL' ? model?.replace(' ', '_').toUpperCase() : isModem ? 'Gsm' : /Pgm|PGM/.test(subtype ?? '') ? 'PGM' : subtype;
  return name ? `assets/images/devices/tyco/${name}.svg` : NO_IMAGE;
}

const HUB_PRODUCTS: Partial<Record<string, string>> = {
  keypad: 'kp',
  keypadplus: 'kpp',
  motioncamphod: 'MotionCam',
  motioncamoutdoorphod: 'MotionCamOutdoor',
};

/** The picture of a hub ("Hub") or of one of its devices, in its colour. */
export function hubPicture(deviceType: string, color: string | null | undefined): string {
  if (!color) return NO_IMAGE;
  const type = deviceType.toLowerCase();
  const product = HUB_PRODUCTS[type] ?? (type.includes('rangeextender') ? 'Hub' : deviceType.split('Plus')[0]!);
  return outsideAddress(`${SETTINGS.ajaxProductImagesUrl}${product}_${color.toLowerCase()}@2x.png`);
}
