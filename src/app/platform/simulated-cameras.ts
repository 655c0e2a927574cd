import type { Observable } from 'rxjs';
import { localClouds } from './local-clouds.ts';
import type { PhoneCameras } from './camera-phone.ts';

/** What the vendor's plugin does on a phone, done by the clouds of this machine in any browser. */
export class SimulatedCameras implements PhoneCameras {
  private readonly otherwise: PhoneCameras;
  private token = '';

  constructor(otherwise: PhoneCameras) {
    this.otherwise = otherwise;
  }

  async initialize(token: string): Promise<void> {
    this.token = token;
  }

  async call(operation: string, values: readonly unknown[]): Promise<unknown> {
    if (operation === 'getSnapShot') return this.picture(values as [{ deviceId: string }, string]);
    return this.otherwise.call(operation, values);
  }

  listenForSearchedDevices(deviceId: string): Observable<unknown> {
    return this.otherwise.listenForSearchedDevices(deviceId);
  }

  private async picture([{ deviceId }, channelId]: [{ deviceId: string }, string]): Promise<string> {
    const reply = await this.ask('picture', { deviceId, channelId });
    if (!reply.ok) return 'null';
    const bytes = new Uint8Array(await reply.arrayBuffer());
    let text = '';
    for (const byte of bytes) text += String.fromCharCode(byte);
    return btoa(text);
  }

  private async ask(what: string, about: object): Promise<Response> {
    const clouds = await localClouds();
    const body = JSON.stringify({ ...about, token: this.token });
    return fetch(`http://localhost:${clouds!.clouds}/camera-phone.example.com/${what}`, { method: 'POST', body });
  }
}
