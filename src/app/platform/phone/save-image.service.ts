import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { changeSimulatedPhone, simulatedPhone } from './simulated-phone.ts';

/** The phone's photo album. Only in the native shell. */
@Injectable({ providedIn: 'root' })
export class SaveImageService {
  /** The app may add pictures, not look at those that are there. Returns the name of the album in which the picture is now. */
  async saveImage(fileName: string, url: string, album: string): Promise<string> {
    if (!Capacitor.isNativePlatform()) return simulate(fileName, album);
    const { Media } = await import('@capacitor-community/media');
    if (Capacitor.getPlatform() === 'ios') {
      // Who may only add pictures can't make albums.
      await Media.savePhoto({ path: url });
      return 'Photos';
    }
    const { path } = await Media.getAlbumsPath();
    const find = async () => (await Media.getAlbums()).albums.find(({ name, identifier }) => name === album && identifier.startsWith(path));
    if (!(await find())) await Media.createAlbum({ name: album });
    const found = await find();
    if (!found) throw new Error('The album could not be made');
    await Media.savePhoto({ path: url, albumIdentifier: found.identifier, fileName: plainName(fileName) });
    return album;
  }
}

/** Of an address whose query may follow. The phone adds the ending by itself, and takes no special characters. */
const plainName = (fileName: string) =>
  fileName
    .replace(/[?#].*$/, '')
    .replace(/\.\w+$/, '')
    .replace(/[^\w.-]+/g, '_') || 'picture';

function simulate(name: string, album: string): string {
  const { pictures = [] } = simulatedPhone();
  if (!pictures) throw new Error('Access to photos not allowed by user');
  changeSimulatedPhone({ pictures: [...pictures, { name, album }] });
  return album;
}
