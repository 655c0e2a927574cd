import { Injectable, inject } from '@angular/core';
import { filter, map, type Observable } from 'rxjs';
import { BackendAuth } from '#platform/network/backend-auth';
import { Documents } from '#platform/network/documents';
import { Files } from '#platform/network/files';
import { Http } from '#platform/network/http';
import { SETTINGS } from '#platform/settings';
import type { AccountRecord, CustomerRecord, DahuaDevicesRecord, DahuaSnapshot, DistributorRecord, FcmTokenRecord, NexaAccount } from './records.ts';

const PUSH = 'FCM_tokens';

/** Records and files of the product's backend that pages of several features use. Systems and their members: see InvitationService. */
@Injectable({ providedIn: 'root' })
export class FirebaseService {
  private readonly auth = inject(BackendAuth);
  private readonly documents = inject(Documents);
  private readonly files = inject(Files);
  private readonly http = inject(Http);

  // ── The signed-in user ──

  changePassword(newPassword: string): Promise<void> {
    return this.auth.changePassword(newPassword);
  }

  updateUserPwInAuthentications_v2(uid: string, encryptedPassword: string): Promise<void> {
    const fields: Partial<AccountRecord> = { firebasePassword: encryptedPassword, lastUpdated: now() };
    return this.documents.update('Authentications_v2', uid, fields);
  }

  deleteUserInDb(uid: string): Promise<void> {
    return this.documents.delete('Authentications_v2', uid);
  }

  // ── Push messages: one record for all phones of a person, which other phones change, too ──

  getFCMtokenByEmail(email: string): Promise<FcmTokenRecord[]> {
    return this.documents.find<FcmTokenRecord>(PUSH, { where: [['email', '==', email]] });
  }

  /**
   * Changes a person's record as it is now, and makes one when there is none. `edit` may run again, when another phone was
   * quicker; it returns only the fields that change, or nothing.
   */
  saveOrUpdateFCMtoken(email: string, edit: (record: FcmTokenRecord) => Partial<FcmTokenRecord> | undefined): Promise<void> {
    return this.changeOnly<FcmTokenRecord>(PUSH, { email }, current => {
      const record = { ...current, email, tokens: current?.tokens ?? [] };
      const changes = edit(record);
      return changes && { ...record, ...changes };
    });
  }

  /** This phone gets no more messages for that person; the other phones go on getting their alarms. */
  deleteFCMtoken(email: string, token: string): Promise<void> {
    return this.saveOrUpdateFCMtoken(email, ({ tokens }) => (tokens.includes(token) ? { tokens: tokens.filter(other => other !== token) } : undefined));
  }

  /** After a new password: a lost phone gets no more alarms. The others get them again with their next sign-in, which they need anyway. */
  forgetPhones(email: string): Promise<void> {
    return this.saveOrUpdateFCMtoken(email, ({ tokens }) => (tokens.length ? { tokens: [] } : undefined));
  }

  deleteFCMDocumentInDb(id: string): Promise<void> {
    return this.documents.delete(PUSH, id);
  }

  // ── Alarm companies ──

  /** Undefined when the person is nobody's customer; fails when that can't be found out. */
  async getCustomerByEmail(email: string): Promise<CustomerRecord | undefined> {
    return (await this.documents.find<CustomerRecord>('Customers', { where: [['cEmail', '==', email]] }))[0];
  }

  /** As above, again after each change. Tells nothing while nothing is known. */
  watchCustomer(email: string): Observable<CustomerRecord | undefined> {
    return this.documents.live<CustomerRecord>('Customers', { where: [['cEmail', '==', email]] }).pipe(
      filter(({ records, isCurrent }) => isCurrent || records.length > 0),
      map(({ records }) => records[0]),
    );
  }

  async getDistributorByName(name: string): Promise<DistributorRecord | undefined> {
    return (await this.documents.find<DistributorRecord>('Distributors', { where: [['name', '==', name]] }))[0];
  }

  addCustomer(record: object): Promise<string> {
    return this.add('Customers', record);
  }

  addSystem(record: object): Promise<string> {
    return this.add('Systems', record);
  }

  addSystemStat(record: object): Promise<string> {
    return this.add('SystemStats', record);
  }

  /** Null takes the account away. */
  updateNexaInSystem(id: string, nexa: NexaAccount | null): Promise<void> {
    return this.documents.update('Systems', id, { nexa, lastUpdated: now() });
  }

  /** Address of the PowerManage server that a user of the older app has. A refusal names its reason in `error`. */
  async getMigrationData(email: string): Promise<string | undefined> {
    const address = `${SETTINGS.stripeFunctionsUrl}getLoginData`;
    const reply = await this.http.send({ method: 'POST', address, headers: {}, body: { json: { email, action: 'DIST_BY_EMAIL' } } });
    return (reply as { data?: string } | undefined)?.data;
  }

  /** A user of the older app. */
  async getNorvane1UserByEmail<T extends object>(email: string): Promise<T | undefined> {
    return (await this.documents.find<T>('Norvane1Users', { where: [['email', '==', email]] }))[0];
  }

  // ── Cameras ──

  async getDahuaDeviceByPanel(panel: string): Promise<DahuaDevicesRecord | undefined> {
    return (await this.documents.find<DahuaDevicesRecord>('DahuaDevices', { where: [['panel', '==', panel]] }))[0];
  }

  /** The panels that list a camera, whosesoever they are. */
  async getPanelsOfCamera(deviceId: string): Promise<string[]> {
    const records = await this.documents.find<DahuaDevicesRecord>('DahuaDevices', { where: [['devices', 'array-contains', deviceId]] });
    return records.map(({ panel }) => panel);
  }

  /** Changes the list of a panel's cameras as it is now. `edit` may run again, when another phone was quicker. */
  saveOrUpdateDahuaDevice(panel: string, edit: (devices: readonly string[]) => readonly string[]): Promise<void> {
    return this.changeOnly<DahuaDevicesRecord>('DahuaDevices', { panel }, current => ({ ...current, panel, devices: edit(current?.devices ?? []) }));
  }

  getDahuaDeviceAlarms<T extends object>(deviceId: string): Promise<(T & { id: string })[]> {
    return this.documents.find<T>('DahuaEvents', { where: [['did', '==', deviceId]] });
  }

  /** The newest first. */
  getDahuaSnapshotsForPanel(panel: string): Promise<DahuaSnapshot[]> {
    return this.documents.find<DahuaSnapshot>('DahuaSnapshots', { where: [['panel', '==', panel]], order: '-time' });
  }

  /** First the picture: without its record nobody would find it again. */
  async deleteDahuaSnapshot({ panel, deviceId, channelId, id }: Pick<DahuaSnapshot, 'panel' | 'deviceId' | 'channelId' | 'id'>): Promise<void> {
    await this.files.delete(`dahua-snapshots/${panel}/${deviceId}/${channelId}/${id}.jpg`);
    await this.documents.delete('DahuaSnapshots', id);
  }

  // ── Pictures of people ──

  /** The newest first: their names hold the time. */
  async getPhotos(key: string, folder: string): Promise<{ src: string }[]> {
    return (await this.files.list(`${folder}/${key}`))
      .sort()
      .reverse()
      .map(src => ({ src }));
  }

  /** Resolves when the picture is stored. */
  uploadPhoto(key: string, folder: string, picture: Blob): Promise<void> {
    return this.files.upload(`${folder}/${key}/photo-${Date.now()}`, picture);
  }

  /** By its download address. */
  deletePhoto(url: string): Promise<void> {
    return this.files.delete(url);
  }

  /** Changes the one record that says this, and makes it when there is none. Two phones may have done that at once: then both are changed. */
  private async changeOnly<T extends object>(collection: string, says: Partial<T>, edit: (current: T | undefined) => object | undefined): Promise<void> {
    const found = await this.documents.find<T>(collection, { where: Object.entries(says).map(([field, value]) => [field, '==', value]) });
    const ids = found.length ? found.map(({ id }) => id) : [await this.documents.newId(collection)];
    const change = (id: string) =>
      this.documents.change<T>(collection, id, current => {
        const record = edit(current);
        return record && stamped({ ...record, id });
      });
    await Promise.all(ids.map(change));
  }

  private async add(collection: string, record: object): Promise<string> {
    const id = await this.documents.newId(collection);
    await this.documents.set(collection, id, stamped({ ...record, id }));
    return id;
  }
}

const now = () => new Date().toISOString();
const stamped = (record: { created?: string; [field: string]: unknown }) => ({ ...record, created: record.created || now(), lastUpdated: now() });
