// The panel's cameras: their latest pictures, clips on demand, and what they recorded during alarms.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Reply } from '../service.ts';
import type { Answers } from '../table.ts';
import { findDevice, locationOf } from './devices.ts';
import type { PowerManage } from './powermanage.ts';
import { badField, Refusal, textOf, timeOf } from './reply.ts';
import { scene } from './scene.ts';
import type { Panel, State } from './state.ts';

/** How long a camera takes to record and send a clip. */
const RECORDING = 5000;
/** H.264 baseline, which every phone and browser plays. Made of 60 pictures from `scene.ts`, ten a second. */
const CLIP = readFileSync(join(import.meta.dirname, 'clip.mp4'));

/** Pictures and clips are fetched without a token, as by an image or a player. */
export function fileAt({ panels }: State, path: string): Reply | undefined {
  // "/media/AB12/3/1700000000000.svg" gives serial "AB12", zone "3", the time in milliseconds and
  // "svg". A path of another form leaves all of them undefined and ends at the check of the panel.
  const [, serial, zone, at, ending] = /^\/media\/(\w+)\/(\d+)\/(\d{13})\.(svg|mp4)$/.exec(path) ?? [];
  const panel = panels[serial ?? ''];
  if (!panel) return undefined;
  // Every clip is the same film, whatever its zone and time.
  if (ending === 'mp4') return { body: CLIP, type: 'video/mp4' };
  // The zone may name no device: the picture is still drawn, as an indoor one.
  const camera = findDevice(panel, 'ZONE', zone!);
  const caption = `${locationOf(camera)} ${timeOf(Number(at))}`;
  return { body: scene({ isOutdoors: !!camera?.subtype.includes('OUTDOOR'), caption }), type: 'image/svg+xml' };
}

/**
 * `panel.cameras` holds the time of the latest recording by zone, and 0 means none yet. File paths
 * are built from zone and time, so a new recording also gets a new address.
 */
export function cameraAnswers(pm: PowerManage): Answers {
  const fileOf = (panel: Panel, zone: number, at: number, ending: 'svg' | 'mp4') => `/media/${panel.serial}/${zone}/${at}.${ending}`;
  const placeAndTime = (panel: Panel, zone: number, at: number) => ({
    location: locationOf(findDevice(panel, 'ZONE', zone)),
    timestamp: at ? timeOf(at) : null,
  });
  const clip = (panel: Panel, zone: number, at: number) => ({ path: fileOf(panel, zone, at, 'mp4'), ...placeAndTime(panel, zone, at) });
  // Without a recording, path and time are both null, but the camera is still listed.
  const preview = (panel: Panel, zone: number, at: number) => ({ preview_path: at ? fileOf(panel, zone, at, 'svg') : null, ...placeAndTime(panel, zone, at) });

  return {
    getCameras: pm.inSession(({ panel }) => Object.entries(panel.cameras).map(([zone, at]) => ({ zone: Number(zone), ...preview(panel, Number(zone), at) }))),

    demandVideo: pm.onPanel(({ panel }, request) => {
      const zone = Number(request.query.get('camera_id'));
      const at = panel.cameras[zone];
      // Covers an unknown camera as well as one that has recorded nothing.
      if (!at) throw new Refusal('VideoNotFound', 404);
      return clip(panel, zone, at);
    }),

    makeVideo: pm.onPanel(({ panel }, request) => {
      const zone = textOf(request.body, 'camera_id');
      // Compared with undefined because 0 is a camera that may well make its first recording.
      if (panel.cameras[zone] === undefined) throw badField('camera_id', 'incorrect');
      // The request is answered at once; the new time appears five seconds later. `pm.now()` is
      // read inside the callback, so it is the moment when the recording is done.
      pm.surroundings.clock.after(RECORDING, () => (panel.cameras[zone] = pm.now()));
    }),

    getAlarmPreviews: pm.inSession(({ panel }, request) => {
      const event = eventOf(panel, request.query.get('event_id'));
      // Alarm pictures carry the time of the event, not that of the camera's latest recording.
      // `event!` holds because without an event the list is empty and the callback never runs.
      return (event?.clips ?? []).map(zone => ({ camera_id: zone, ...preview(panel, zone, event!.at) }));
    }),

    getAlarmVideo: pm.inSession(({ panel }, request) => {
      const event = eventOf(panel, request.query.get('event_id'));
      const zone = Number(request.query.get('camera_id'));
      // Only cameras that recorded during this event have a clip of it.
      if (!event?.clips?.includes(zone)) throw new Refusal('VideoNotFound', 404);
      return clip(panel, zone, event.at);
    }),
  };
}

/**
 * Compared as text, since the id comes from the query; a missing id finds no event.
 */
const eventOf = ({ events }: Panel, id: string | null) => events.find(({ event }) => String(event) === id);
