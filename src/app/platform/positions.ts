import { Injectable } from '@angular/core';
import type { BackgroundGeolocationPlugin } from '@capgo/background-geolocation';
import { Capacitor, registerPlugin } from '@capacitor/core';

/** Where the phone is. */
export interface Fix {
  /** Degrees. */
  latitude: number;
  longitude: number;
  /** Degrees clockwise from north, when known. */
  rotation?: number;
  /** When it was taken, in milliseconds. By the phone's clock or the satellites'. */
  time: number;
}

/** "refused": the person doesn't let the app know. */
export type PositionFailure = 'refused' | 'unknown';

/** What the phone shows while the app asks for positions in the background. */
export interface Notice {
  title: string;
  text: string;
}

/** Milliseconds. */
const PATIENCE = 20_000;
/** After so long without a new one, a person who stands still is looked for again. */
const STILL = 13_000;
const STEP = 2000;

const background = registerPlugin<BackgroundGeolocationPlugin>('BackgroundGeolocation');

/** The phone's position: never one that was kept from before. */
@Injectable({ providedIn: 'root' })
export class Positions {
  /** One position, now. Fails with a `PositionFailure`. */
  async current(): Promise<Fix> {
    try {
      const { Geolocation } = await import('@capacitor/geolocation');
      const { coords, timestamp } = await Geolocation.getCurrentPosition({ enableHighAccuracy: true, maximumAge: 0, timeout: PATIENCE });
      return fixOf(coords.latitude, coords.longitude, coords.heading, timestamp);
    } catch (error) {
      throw failureOf(error);
    }
  }

  /** Tells each new position, also while the app is in the background, and at least every 20 s; the returned function ends it. */
  follow(notice: Notice, found: (fix: Fix) => void, failed: (failure: PositionFailure) => void): () => void {
    let isOver = false;
    let isAsking = false;
    /** Of the newest position, or of the latest question for one. */
    let latest = Date.now();
    const tell = (fix: Fix) => {
      latest = Date.now();
      if (!isOver) found(fix);
    };
    const fail = (error: unknown) => void (isOver || failed(failureOf(error)));
    const end = Capacitor.isNativePlatform() ? watchInBackground(notice, tell, fail) : watch(tell, fail);
    const timer = setInterval(() => {
      if (isAsking || Math.abs(Date.now() - latest) < STILL) return;
      isAsking = true;
      latest = Date.now();
      this.current()
        .then(tell, fail)
        .finally(() => (isAsking = false));
    }, STEP);
    return () => {
      isOver = true;
      clearInterval(timer);
      end();
    };
  }
}

function watch(found: (fix: Fix) => void, failed: (error: unknown) => void): () => void {
  const id = navigator.geolocation.watchPosition(
    ({ coords, timestamp }) => found(fixOf(coords.latitude, coords.longitude, coords.heading, timestamp)),
    failed,
    { enableHighAccuracy: true, maximumAge: 0 },
  );
  return () => navigator.geolocation.clearWatch(id);
}

function watchInBackground({ title, text }: Notice, found: (fix: Fix) => void, failed: (error: unknown) => void): () => void {
  const options = { backgroundTitle: title, backgroundMessage: text, stale: false, distanceFilter: 0, minIntervalMs: 5000, networkFallback: true };
  const started = background.start(options, (location, error) => {
    if (error) failed(error);
    else if (location) found(fixOf(location.latitude, location.longitude, location.bearing, location.time ?? Date.now()));
  });
  started.catch(failed);
  return () => void started.then(() => background.stop()).catch(() => undefined);
}

const fixOf = (latitude: number, longitude: number, heading: number | null | undefined, time: number): Fix => ({
  latitude,
  longitude,
  ...(heading != null && !Number.isNaN(heading) && { rotation: heading }),
  time,
});

/** Browsers say 1, the phones' plugins have codes of their own. */
const REFUSED: unknown[] = [1, 'OS-PLUG-GLOC-0003', 'NOT_AUTHORIZED'];

const failureOf = (error: unknown): PositionFailure =>
  error === 'refused' || REFUSED.includes((error as { code?: unknown } | undefined)?.code) ? 'refused' : 'unknown';
