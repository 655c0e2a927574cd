// What the cameras see: single pictures, and live ones for who has the right to them.
import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { Clock } from '../clock.ts';
import { film } from '../home/camera-picture.ts';
import type { Call, Reply } from '../service.ts';
import { wake } from './devices.ts';
import { cameraFor, holderOf, ofReachable, Refusal, type Answers } from './platform.ts';
import type { CamerasState, Channel } from './state.ts';

/** Milliseconds until a picture that was asked for can be fetched. */
const TAKING = 3000;
/** Until a sleeping camera shows something. */
const WAKING = 1000;
/** Between two live pictures. */
const PAUSE = 150;

const sceneOf = ({ isOutside = false }: Channel, hasVisitor: boolean, time: number) => {
  const hour = new Date(time).getHours();
  return { isOutside, hasVisitor, isNight: hour < 7 || hour >= 20, variant: 3 };
};

export function pictureAnswers(state: CamerasState, clock: Clock): Answers {
  return {
    setDeviceSnap: ofReachable(state, ({ deviceId, channel, origin }) => {
      if (channel.status === 'offline') throw new Refusal('DV1007', 'The device is offline');
      const id = randomUUID();
      state.snapshots[id] = { deviceId, channelId: channel.channelId, at: clock.now() };
      return { url: `${origin}/snapshots/${id}.png` };
    }),
  };
}

/** Opened without the app, by an address that nobody can guess. */
export function snapshotFile(state: CamerasState, clock: Clock, { path }: Call): Reply {
  const snapshot = state.snapshots[/^\/snapshots\/([\w-]+)\.png$/.exec(path)?.[1] ?? ''];
  const channel = snapshot && state.devices[snapshot.deviceId]?.channels.find(({ channelId }) => channelId === snapshot.channelId);
  if (!channel || clock.now() < snapshot.at + TAKING) return { status: 404, body: { error: 'Not there' } };
  return { type: 'image/png', body: film(sceneOf(channel, false, snapshot.at))(snapshot.at) };
}

/** What the vendor's part of a phone's app asks the cameras themselves. */
export function answerPhone(state: CamerasState, clock: Clock, call: Call): Reply {
  const { token, deviceId, channelId } = call.body as Record<string, string>;
  try {
    const panel = holderOf(state, token);
    if (!panel) throw new Refusal('OP1009', 'No permission');
    call.caller = panel;
    const { camera, channel } = cameraFor(state, panel, deviceId!, channelId);
    if ([camera.status, channel.status].includes('offline')) {
      if (call.path === '/picture') return { status: 204 };
      throw new Refusal('DV1007', 'The device is offline');
    }
    if (call.path === '/picture') return { type: 'image/png', body: film(sceneOf(channel, false, clock.now()))(clock.now()) };
    if (call.path === '/check') return { body: {} };
    if (call.path === '/live') return { type: 'application/octet-stream', body: Readable.from(live(state, clock, deviceId!, channel)) };
    throw new Refusal('SN1006', 'Unknown');
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { status: 403, body: { code: error.code, msg: error.message } };
  }
}

/** Each picture after its length. It goes on until nobody looks, or the camera has gone. */
async function* live(state: CamerasState, clock: Clock, deviceId: string, channel: Channel): AsyncGenerator<Buffer> {
  const id = randomUUID();
  const { channelId } = channel;
  state.viewers[id] = { deviceId, channelId };
  const draw = film(sceneOf(channel, true, clock.now()));
  // Looking at it wakes a camera up, as ringing does.
  if (state.devices[deviceId]?.status === 'sleep') {
    await wait(WAKING);
    wake(state, clock, deviceId);
  }
  const isThere = () => {
    const camera = state.devices[deviceId];
    return camera?.status === 'online' && camera.channels.some(one => one.channelId === channelId && one.status === 'online');
  };
  try {
    while (state.viewers[id] && isThere()) {
      const picture = draw(clock.now());
      const length = Buffer.alloc(4);
      length.writeUInt32BE(picture.length);
      yield Buffer.concat([length, picture]);
      await wait(PAUSE);
    }
  } finally {
    delete state.viewers[id];
  }
}
