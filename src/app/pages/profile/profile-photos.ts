import { Injectable, inject } from '@angular/core';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';

const FOLDER = 'profilePhotos';
const TYPES = ['image/png', 'image/jpeg', 'image/jpg'];

/** Pictures of people: everybody has a folder, named after the e-mail address. Chats show them, too. */
@Injectable({ providedIn: 'root' })
export class ProfilePhotos {
  private readonly firebase = inject(FirebaseService);
  private readonly logger = inject(LoggerService);

  /** The web address of the newest picture; undefined when there is none. */
  async find(email: string): Promise<string | undefined> {
    return (await this.all(email))[0];
  }

  /** The older pictures go only when the new one is there. */
  async replace(email: string, picture: Blob): Promise<void> {
    if (!TYPES.includes(picture.type)) throw new Error(`Not a picture that every phone can show: ${picture.type}`);
    const before = await this.all(email);
    await this.firebase.uploadPhoto(folderOf(email), FOLDER, picture);
    // An older picture that stays is hidden by the new one, and goes with the next change.
    await this.deleteAll(before).catch(error => this.logger.handleError(error));
  }

  async delete(email: string): Promise<void> {
    await this.deleteAll(await this.all(email));
  }

  private async all(email: string): Promise<string[]> {
    return (await this.firebase.getPhotos(folderOf(email), FOLDER)).map(({ src }) => src);
  }

  private async deleteAll(photos: string[]): Promise<void> {
    await Promise.all(photos.map(photo => this.firebase.deletePhoto(photo)));
  }
}

const folderOf = (email: string): string => email.replaceAll('@', 'AT');
