import { outsideAddress } from '#platform/local-clouds';
import { SETTINGS } from '#platform/settings';
import { within } from '#core/changing/within';
import type { OwnPosition } from './geolocation.service.ts';

/** Milliseconds to wait for the map. */
const PATIENCE = 15_000;
/** Characters. A record of the backend could hold 1 MB, but the chat reads all pictures of the group. */
const LARGEST = 200_000;

/** A map of the place with a red marker on it, as a data URL. Fails when what comes is no picture. */
export async function pictureOf({ latitude, longitude }: OwnPosition): Promise<string> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = outsideAddress(getMapImageUrl(latitude, longitude));
  // The failure must not name the address: a key stands in it.
  await within(PATIENCE, picture.decode()).catch(() => Promise.reject(new Error('The picture of the place cannot be read')));
  const canvas = document.createElement('canvas');
  for (let side = 800; ; side *= 0.7) {
    canvas.width = canvas.height = Math.round(side);
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    const text = canvas.toDataURL('image/jpeg', 0.8);
    if (text.length < LARGEST) return text;
  }
}

function getMapImageUrl(latitude: number, longitude: number): string {
  const place = `${latitude},${longitude}`;
  const look = 'zoom=18&size=600x600&scale=2&maptype=roadmap';
  return `${SETTINGS.staticMapUrl}/maps/api/staticmap?center=${place}&${look}&markers=color:red%7Clabel:X%7C${place}&key=${SETTINGS.firebaseConfig.apiKey}`;
}
