export interface Colors {
  ground: string;
  road: string;
  water: string;
  park: string;
}
export const LIGHT: Colors = { ground: '#f1f3f4', road: '#ffffff', water: '#b3d4f5', park: '#d3ecd3' };

const SIZE = 256;
/** Parts of the world between two streets, from highways to lanes, with their widths in the same measure. */
const STREETS = [
  { every: 2 ** -13, width: 2 ** -19.5 },
  { every: 2 ** -16, width: 2 ** -20 },
  { every: 2 ** -18, width: 2 ** -21.4 },
];
/** Closer together they would be a grey ground. */
const CLOSEST = 24;

/** The middle of a river that runs south of the demo home: the same at each zoom, because it hangs on the place alone. */
const river = (x: number) => 0.290915 + 2 ** -15 * Math.sin((x - 0.52986) * 2 ** 14);

/** A tile of the world, which is 1 wide and high. */
export function drawTile(zoom: number, column: number, row: number, { ground, road, water, park }: Colors): string {
  const scale = SIZE * 2 ** zoom;
  const [left, top] = [column / 2 ** zoom, row / 2 ** zoom];
  const tile = 1 / 2 ** zoom;
  const px = (length: number) => Math.round(length * scale * 10) / 10;
  const streets = STREETS.filter(({ every }) => px(every) >= CLOSEST);
  const lines = streets.flatMap(({ every, width }) => {
    const along = (from: number) => Array.from({ length: Math.ceil(tile / every) + 2 }, (_, index) => px((Math.floor(from / every) + index) * every - from));
    const across = along(left).map(x => `M${x} -9V${SIZE + 9}`);
    const down = along(top).map(y => `M-9 ${y}H${SIZE + 9}`);
    return `<path d="${[...across, ...down].join('')}" stroke="${road}" stroke-width="${Math.max(1.5, px(width))}"/>`;
  });
  const parks = STREETS[1]!.every;
  const first = (from: number) => Math.floor(from / parks);
  const squares = Array.from({ length: Math.min(400, (Math.ceil(tile / parks) + 1) ** 2) }, (_, index) => {
    const side = Math.ceil(tile / parks) + 1;
    const [x, y] = [first(left) + (index % side), first(top) + Math.floor(index / side)];
    return (x * 7 + y * 13) % 11 === 0 ? `<rect x="${px(x * parks - left)}" y="${px(y * parks - top)}" width="${px(parks)}" height="${px(parks)}"/>` : '';
  });
  const bank = Array.from({ length: 49 }, (_, step) => left + tile * (step / 16 - 1)).map(x => `${px(x - left)} ${px(river(x) - top)}`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}"><rect width="${SIZE}" height="${SIZE}" fill="${ground}"/><g fill="${park}">${px(parks) >= CLOSEST ? squares.join('') : ''}</g>${lines.join('')}<path d="M${bank.join('L')}" fill="none" stroke="${water}" stroke-width="${Math.max(2, px(2 ** -17.5))}"/></svg>`;
}

/** A square picture with a red pin in its middle, `side` pixels wide at twice the density of a tile. */
export function drawPicture(zoom: number, latitude: number, longitude: number, side: number): string {
  const north = (latitude * Math.PI) / 180;
  const x = ((longitude + 180) / 360) * 2 ** zoom;
  const y = ((1 - Math.asinh(Math.tan(north)) / Math.PI) / 2) * 2 ** zoom;
  const half = side / 4;
  const tiles = [0, 1, 2, 3].flatMap(right =>
    [0, 1, 2, 3].map(down => {
      const [column, row] = [Math.floor(x - half / SIZE) + right, Math.floor(y - half / SIZE) + down];
      const place = `x="${half + (column - x) * SIZE}" y="${half + (row - y) * SIZE}"`;
      return drawTile(zoom, column, row, LIGHT).replace('<svg ', `<svg ${place} `);
    }),
  );
  const pin = `<path transform="translate(${half} ${half}) scale(2)" d="M0 0C-4-10-10-14-10-22a10 10 0 0 1 20 0C10-14 4-10 0 0" fill="#c5221f"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${2 * half} ${2 * half}">${tiles.join('')}${pin}</svg>`;
}
