// Draws what a camera of the demo home sees.
import { crc32, deflateSync } from 'node:zlib';

const WIDTH = 480;
const HEIGHT = 320;

type Colour = readonly [red: number, green: number, blue: number];

export interface Scene {
  isOutside: boolean;
  /** Cameras see in shades of grey then. */
  isNight: boolean;
  /** Someone moves in it: the reason of an alarm. */
  hasVisitor: boolean;
  /** Moves the light a little, so that no two pictures are alike. */
  variant: number;
}

export function paint(scene: Scene): Buffer {
  const canvas = stage(scene);
  if (scene.hasVisitor) visitor(canvas, 150 + ((scene.variant * 53) % 180));
  return canvas.png(scene.isNight);
}

function stage({ isOutside, variant }: Scene): Canvas {
  const canvas = new Canvas();
  const light = ((variant * 37) % 60) - 30;
  if (isOutside) garden(canvas, light);
  else room(canvas, light);
  return canvas;
}

/** What the camera sees at a moment, with the time in the picture. Who walks there goes to and fro in 12 seconds. */
export function film(scene: Scene): (time: number) => Buffer {
  const empty = stage(scene);
  return time => {
    const canvas = empty.copy();
    if (scene.hasVisitor) visitor(canvas, 60 + Math.round(360 * Math.abs(((time / 6000) % 2) - 1)));
    canvas.box(8, 8, 16 + 12 * 21, 30, [24, 26, 30]);
    canvas.write(14, 12, `${homeTime(time)}.${Math.floor(time / 100) % 10}`);
    return canvas.png(scene.isNight, 1);
  };
}

/** As the clocks in the home show it: "2027-01-31 17:05:09" */
export const homeTime = (time: number): string => new Date(time).toLocaleString('sv-SE', { timeZone: 'Europe/Oslo' });

/** Rows of five dots, from the top: each a number of two digits. */
const SIGNS: Readonly<Record<string, string>> = {
  '0': '14171717171714',
  '1': '04120404040414',
  '2': '14170102040831',
  '3': '31020402011714',
  '4': '02061018310202',
  '5': '31163001011714',
  '6': '06081630171714',
  '7': '31010204080808',
  '8': '14171714171714',
  '9': '14171715010212',
  '-': '00000031000000',
  ':': '00040000040000',
  '.': '00000000000404',
};

function room(canvas: Canvas, light: number): void {
  canvas.slope(0, 0, WIDTH, 210, [226, 219, 206], [205, 196, 180]);
  canvas.slope(0, 210, WIDTH, HEIGHT, [168, 128, 92], [128, 93, 64]);
  canvas.box(0, 204, WIDTH, 211, [240, 236, 228]);
  canvas.box(52, 34, 182, 152, [250, 250, 248]);
  canvas.slope(59, 41, 175, 145, [134 + light, 186 + light, 226], [214, 232, 240]);
  canvas.box(114, 41, 119, 145, [250, 250, 248]);
  canvas.disc(330, 262, 165, 34, [112, 125, 140]);
  canvas.box(222, 132, 424, 214, [62, 92, 118]);
  canvas.box(236, 176, 410, 226, [84, 118, 146]);
  canvas.box(208, 156, 238, 236, [52, 78, 102]);
  canvas.box(408, 156, 438, 236, [52, 78, 102]);
  canvas.box(262, 48, 374, 104, [70, 58, 48]);
  canvas.slope(268, 54, 368, 98, [222, 164, 92], [96, 128, 112]);
  canvas.box(26, 206, 46, 262, [176, 108, 74]);
  for (const [x, y] of [
    [36, 186],
    [20, 172],
    [52, 170],
    [36, 152],
  ] as const)
    canvas.disc(x, y, 13, 24, [70, 118, 74]);
}

function garden(canvas: Canvas, light: number): void {
  canvas.slope(0, 0, WIDTH, 150, [122 + light, 172 + light, 220], [214, 228, 236]);
  for (const [x, height] of [
    [40, 70],
    [110, 96],
    [190, 60],
    [300, 84],
    [380, 104],
    [450, 72],
  ] as const)
    canvas.disc(x, 160, 62, height, [74, 108, 78]);
  canvas.slope(0, 150, WIDTH, HEIGHT, [118, 156, 88], [84, 124, 66]);
  for (let x = 8; x < WIDTH; x += 26) canvas.box(x, 128, x + 18, 176, [204, 192, 172]);
  canvas.box(0, 140, WIDTH, 146, [186, 172, 150]);
  canvas.disc(250, 330, 96, 128, [178, 174, 166]);
  canvas.box(336, 66, 470, 196, [154, 70, 58]);
  canvas.box(326, 54, 480, 70, [66, 62, 62]);
  canvas.box(356, 104, 400, 196, [238, 234, 226]);
  canvas.slope(418, 100, 454, 140, [248, 216, 140], [226, 190, 112]);
}

function visitor(canvas: Canvas, x: number): void {
  const coat = [44, 46, 54] as const;
  canvas.disc(x, 294, 34, 7, [58, 52, 46]);
  canvas.disc(x, 138, 13, 16, [196, 156, 130]);
  canvas.disc(x, 130, 14, 11, coat);
  canvas.disc(x, 196, 25, 46, coat);
  canvas.box(x - 17, 222, x - 3, 292, [58, 66, 88]);
  canvas.box(x + 3, 222, x + 17, 292, [58, 66, 88]);
}

class Canvas {
  readonly #pixels = new Uint8ClampedArray(WIDTH * HEIGHT * 3);

  box(left: number, top: number, right: number, bottom: number, colour: Colour): void {
    this.slope(left, top, right, bottom, colour, colour);
  }

  /** A box that changes its colour from the top to the bottom. */
  slope(left: number, top: number, right: number, bottom: number, from: Colour, to: Colour): void {
    for (let y = top; y < bottom; y++) {
      const share = (y - top) / (bottom - top);
      const colour = from.map((part, index) => part + (to[index]! - part) * share) as unknown as Colour;
      for (let x = left; x < right; x++) this.#dot(x, y, colour);
    }
  }

  disc(centreX: number, centreY: number, radiusX: number, radiusY: number, colour: Colour): void {
    for (let y = centreY - radiusY; y <= centreY + radiusY; y++) {
      const half = Math.round(radiusX * Math.sqrt(Math.max(0, 1 - ((y - centreY) / radiusY) ** 2)));
      for (let x = centreX - half; x <= centreX + half; x++) this.#dot(x, y, colour);
    }
  }

  #dot(x: number, y: number, colour: Colour): void {
    if (x >= 0 && x < WIDTH && y >= 0 && y < HEIGHT) this.#pixels.set(colour, (y * WIDTH + x) * 3);
  }

  write(left: number, top: number, text: string): void {
    Array.from(text, (sign, place) => {
      const rows = SIGNS[sign]?.match(/../g) ?? [];
      rows.forEach((dots, row) => {
        for (let column = 0; column < 5; column++) {
          const [x, y] = [left + 12 * place + 2 * column, top + 2 * row];
          if (Number(dots) & (16 >> column)) this.box(x, y, x + 2, y + 2, [250, 250, 250]);
        }
      });
    });
  }

  copy(): Canvas {
    const copy = new Canvas();
    copy.#pixels.set(this.#pixels);
    return copy;
  }

  /** `effort`: 1 for many pictures a second, up to 9 for small ones. */
  png(isGrey: boolean, effort = 6): Buffer {
    const rows = Buffer.alloc(HEIGHT * (WIDTH * 3 + 1));
    for (let y = 0; y < HEIGHT; y++) {
      const row = this.#pixels.subarray(y * WIDTH * 3, (y + 1) * WIDTH * 3);
      if (isGrey) for (let x = 0; x < row.length; x += 3) row.fill(row[x]! * 0.25 + row[x + 1]! * 0.4 + row[x + 2]! * 0.1, x, x + 3);
      rows.set(row, y * (WIDTH * 3 + 1) + 1);
    }
    const head = Buffer.alloc(13);
    head.writeUInt32BE(WIDTH, 0);
    head.writeUInt32BE(HEIGHT, 4);
    head.set([8, 2], 8);
    return Buffer.concat([
      Buffer.from('89504e470d0a1a0a', 'hex'),
      chunk('IHDR', head),
      chunk('IDAT', deflateSync(rows, { level: effort })),
      chunk('IEND', Buffer.alloc(0)),
    ]);
  }
}

function chunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(content));
  return Buffer.concat([length, content, sum]);
}
