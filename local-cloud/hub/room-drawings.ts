// The pictures that the people of the demo home gave their rooms.

type Shape = readonly [colour: string, x: number, y: number, width: number, height: number, radius?: number];

interface Room {
  wall: string;
  floor: string;
  furniture: readonly Shape[];
}

const WOOD = '#b98a5e';
const window = (x: number): readonly Shape[] => [
  ['#fff', x, 40, 110, 110, 4],
  ['#a9d3ea', x + 8, 48, 44, 94],
  ['#bfe0f0', x + 58, 48, 44, 94],
];
const plant = (x: number, y: number): readonly Shape[] => [
  ['#5c9a66', x - 8, y - 62, 20, 56, 10],
  ['#4a8554', x + 14, y - 78, 20, 70, 10],
  ['#6fae78', x + 34, y - 56, 20, 50, 10],
  ['#c96f4a', x, y - 12, 46, 40, 4],
];

const ROOMS: Record<string, Room> = {
  'living-room': {
    wall: '#e9dfcf',
    floor: WOOD,
    furniture: [
      ...window(44),
      ['#3f6f8f', 200, 150, 220, 70, 14],
      ['#5688a8', 214, 182, 192, 44, 10],
      ['#355d78', 186, 166, 30, 74, 12],
      ['#355d78', 404, 166, 30, 74, 12],
      ['#7d8fa0', 180, 252, 260, 26, 13],
      ...plant(112, 218),
    ],
  },
  kitchen: {
    wall: '#dfe8e2',
    floor: '#cfc5b6',
    furniture: [
      ['#fff', 40, 36, 400, 62, 4],
      ['#c9d4cd', 172, 36, 3, 62],
      ['#c9d4cd', 306, 36, 3, 62],
      ['#5f6b66', 30, 150, 420, 12],
      ['#fff', 36, 162, 408, 86],
      ['#2f3633', 196, 174, 88, 66, 4],
      ['#e8b04b', 70, 122, 30, 28, 4],
      ['#c85a4a', 112, 130, 44, 20, 10],
      ['#8fa39a', 340, 116, 50, 34, 4],
    ],
  },
  bedroom: {
    wall: '#d8dcea',
    floor: '#a98f7a',
    furniture: [
      ...window(330),
      ['#6b5a8e', 60, 108, 230, 60, 10],
      ['#fff', 74, 150, 92, 36, 12],
      ['#fff', 182, 150, 92, 36, 12],
      ['#8f7fb8', 56, 176, 238, 74, 12],
      ['#7a5c45', 306, 196, 50, 54, 4],
      ['#f4d98b', 318, 166, 26, 30, 8],
    ],
  },
  hall: {
    wall: '#efe6da',
    floor: '#8f969c',
    furniture: [
      ['#a5573f', 178, 50, 110, 200, 4],
      ['#f1d9a4', 208, 70, 50, 60, 4],
      ['#f0c14f', 266, 148, 10, 10, 5],
      ['#7a5c45', 330, 70, 110, 8, 4],
      ['#46658a', 344, 78, 34, 96, 8],
      ['#c98a3c', 392, 78, 30, 84, 8],
      ['#6f7f6f', 186, 256, 96, 18, 4],
      ...plant(70, 232),
    ],
  },
  bathroom: {
    wall: '#cfe6ea',
    floor: '#9fb8bf',
    furniture: [
      ['#fff', 60, 170, 220, 78, 30],
      ['#e6f4f7', 72, 176, 196, 22, 11],
      ['#9aa7ad', 82, 138, 10, 40, 5],
      ['#fff', 330, 60, 90, 80, 45],
      ['#fff', 320, 170, 110, 30, 12],
      ['#e5edef', 362, 200, 26, 50],
      ['#e59a8a', 292, 110, 22, 50, 4],
    ],
  },
  terrace: {
    wall: '#a8d3ee',
    floor: '#b7a283',
    furniture: [
      ['#f7d774', 380, 30, 46, 46, 23],
      ['#6fa06b', 0, 130, 480, 70, 30],
      ['#f4efe6', 0, 176, 480, 8],
      ...[20, 80, 140, 200, 260, 320, 380, 440].map(x => ['#f4efe6', x, 176, 10, 44] as const),
      ['#7a5c45', 150, 226, 150, 12, 4],
      ['#7a5c45', 164, 238, 10, 40],
      ['#7a5c45', 276, 238, 10, 40],
      ['#d96b4f', 90, 216, 40, 54, 8],
      ['#d96b4f', 320, 216, 40, 54, 8],
      ...plant(400, 258),
    ],
  },
};

/** An empty room for a name without a drawing. */
export function drawRoom(name: string): string {
  const { wall, floor, furniture } = ROOMS[name] ?? { wall: '#e4e4e0', floor: WOOD, furniture: window(185) };
  const shapes = furniture.map(
    ([colour, x, y, width, height, radius = 0]) => `<rect fill="${colour}" x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}"/>`,
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="320" viewBox="0 0 480 320"><path fill="${wall}" d="M0 0h480v220H0z"/><path fill="${floor}" d="M0 220h480v100H0z"/>${shapes.join('')}</svg>`;
}
