/** A point of the colour wheel: hue in degrees, saturation from 0 in the middle to 1 at the edge. */
export interface Hue {
  hue: number;
  saturation: number;
}

const MIDDLE: Hue = { hue: 0, saturation: 0 };

const hexOf = (...parts: number[]): string =>
  `#${parts
    .map(part =>
      Math.round(Math.min(255, Math.max(0, part)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;

/** Always at full brightness: a lamp has its level for that. */
export function colorAt({ hue, saturation }: Hue): string {
  const part = (offset: number) => {
    const place = (offset + hue / 60) % 6;
    return 255 * (1 - saturation * Math.max(0, Math.min(place, 4 - place, 1)));
  };
  return hexOf(part(5), part(3), part(1));
}

/** White for what isn't a colour of six digits. */
export function hueOf(color: string | undefined): Hue {
  const [, ...parts] = /^#(..)(..)(..)$/.exec(color ?? '') ?? [];
  const [red = 0, green = 0, blue = 0] = parts.map(part => parseInt(part, 16));
  const most = Math.max(red, green, blue);
  const range = most - Math.min(red, green, blue);
  if (!range) return MIDDLE; // also when a part is no number
  const sector = most === red ? (green - blue) / range : most === green ? 2 + (blue - red) / range : 4 + (red - green) / range;
  return { hue: (sector * 60 + 360) % 360, saturation: range / most };
}

/** The light of a glowing body, from 1000 to 40000 kelvin: an approximation by Tanner Helland. */
export function colorOfWarmth(kelvin: number): string {
  const heat = kelvin / 100;
  if (heat <= 66) return hexOf(255, 99.47 * Math.log(heat) - 161.12, heat <= 19 ? 0 : 138.52 * Math.log(heat - 10) - 305.04);
  return hexOf(329.7 * (heat - 60) ** -0.1332, 288.12 * (heat - 60) ** -0.0755, 255);
}
