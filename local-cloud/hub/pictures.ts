// Pictures of rooms and groups, and the photos of motion cameras. They are opened without the app, so without a token.
import { randomUUID } from 'node:crypto';
import { paint } from '../home/camera-picture.ts';
import type { Call, FormFile, Reply } from '../service.ts';
import { Refusal } from './hub-cloud.ts';
import { drawRoom } from './room-drawings.ts';
import type { Device, HubState, Images } from './state.ts';

/** Kept in records; `reachable` turns it into the address at which this cloud was called. */
const FOLDER = 'https://hub.example.com/pictures';

export const reachable = (body: unknown, origin: string): unknown =>
  body === undefined ? undefined : JSON.parse(JSON.stringify(body).replaceAll(`"${FOLDER}/`, `"${origin}/pictures/`));

export const drawing = (name: string): Images => ({ big: `${FOLDER}/drawings/${name}.svg` });

/** The address says what the camera sees. */
export const photoAddress = (device: Device, time: number, hasVisitor = false): string =>
  `${FOLDER}/photos/${/outdoor/i.test(device.deviceType) ? 'outside' : 'inside'}-${hasVisitor ? 'visitor' : 'quiet'}-${time}.png`;

export function upload(state: HubState, body: unknown): Images {
  const { image } = (body ?? {}) as { image?: FormFile };
  if (!image?.data?.length || !image.type.startsWith('image/')) throw new Refusal(400, 'Validation error');
  const id = randomUUID();
  state.pictures[id] = { type: image.type, data: image.data.toString('base64') };
  return { big: `${FOLDER}/uploads/${id}` };
}

export function pictureFile(state: HubState, { method, path }: Call): Reply | undefined {
  const [, kind, name = ''] = /^\/pictures\/(\w+)\/([\w-]+)(?:\.\w+)?$/.exec(path) ?? [];
  if (method !== 'GET') return undefined;
  if (kind === 'drawings') return { type: 'image/svg+xml', body: Buffer.from(drawRoom(name)) };
  if (kind === 'uploads' && Object.hasOwn(state.pictures, name))
    return { type: state.pictures[name]!.type, body: Buffer.from(state.pictures[name]!.data, 'base64') };
  const [place, what, time] = name.split('-');
  if (kind !== 'photos' || !Number(time)) return undefined;
  const hour = new Date(Number(time)).getHours();
  const variant = Math.floor(Number(time) / 1000) % 1000;
  return { type: 'image/png', body: paint({ isOutside: place === 'outside', isNight: hour < 7 || hour >= 20, hasVisitor: what === 'visitor', variant }) };
}
