import type { Injector } from '@angular/core';
import { exhaustMap, filter, timer, type Observable } from 'rxjs';
import { localClouds } from '#platform/local-clouds';
import type { PhoneCameras } from './camera-phone.ts';

interface About {
  deviceId: string;
  channelId: string;
}
interface Camera {
  deviceId: string;
  name?: string;
  channels?: { channelId: string; channelName?: string }[];
}

/** What the vendor's plugin does on a phone, done with the cameras of this machine's clouds in any browser. */
export class SimulatedCameras implements PhoneCameras {
  private readonly injector: Injector;
  private token = '';
  /** Closes the live picture that is open. */
  private close?: () => Promise<void>;

  constructor(injector: Injector) {
    this.injector = injector;
  }

  async call(operation: string, values: readonly unknown[]): Promise<unknown> {
    switch (operation) {
      case 'initialize':
        this.token = String(values[0]);
        return undefined;
      case 'getSnapShot':
        return this.picture(aboutOf(values));
      case 'openDevicePlay':
        return this.play(values);
      case 'parseQRcode':
        return labelOf(String(values[0]));
      default:
        return this.inNetwork(operation, values);
    }
  }

  listen(_operation: string, values: readonly unknown[]): Observable<unknown> {
    return timer(0, 1000).pipe(
      exhaustMap(() => this.inNetwork('getDeviceNetInfo', values)),
      filter(found => found !== 'null'),
    );
  }

  /** The home's own network, which a browser can't search. */
  private async inNetwork(operation: string, values: readonly unknown[]): Promise<string> {
    const { clouds } = (await localClouds())!;
    const address = `http://localhost:${clouds}/camera-phone.example.com/network/${operation}`;
    const reply = await fetch(address, { method: 'POST', body: JSON.stringify({ values }) });
    const answer = await reply.text();
    if (!reply.ok) return Promise.reject(answer);
    return operation === 'checkWifi' ? String(JSON.parse(answer)) : answer;
  }

  private async picture(about: About): Promise<string> {
    const reply = await this.ask('picture', about).catch(() => undefined);
    if (reply?.status !== 200) return 'null';
    return btoa(Array.from(new Uint8Array(await reply.arrayBuffer()), byte => String.fromCharCode(byte)).join(''));
  }

  private async play(values: readonly unknown[]): Promise<void> {
    const about = aboutOf(values);
    await this.ask('check', about);
    const camera = JSON.parse(String(values[0])) as Camera;
    const channel = camera.channels?.find(({ channelId }) => String(channelId) === about.channelId);
    const isOnly = camera.channels?.length === 1;
    const [{ Modals }, { LiveViewPage }] = await Promise.all([import('#core/screen/modals'), import('#panel/dahua/live-view.page')]);
    await this.close?.();
    const closing = new AbortController();
    this.close = async () => closing.abort();
    const { token } = this; // another live picture may come with another panel's
    const inputs = {
      heading: (isOnly && camera.name) || channel?.channelName || camera.name || about.deviceId,
      isCall: !!values[3],
      closing: closing.signal,
      watch: (signal: AbortSignal) => picturesOf(this.ask('live', about, signal, token)),
    };
    void this.injector.get(Modals).open(LiveViewPage, inputs, { cssClass: `picture-view-modal live-view-modal ${inputs.isCall ? 'outlives-page' : ''}` });
  }

  /** Each with its own host name: browsers open few connections to one host, and live pictures hold one. */
  private async ask(what: string, about: About, signal?: AbortSignal, token = this.token): Promise<Response> {
    const { clouds } = (await localClouds())!;
    const host = signal ? `live${crypto.randomUUID()}.localhost` : 'localhost';
    const reply = await fetch(`http://${host}:${clouds}/camera-phone.example.com/${what}`, {
      method: 'POST',
      body: JSON.stringify({ ...about, token }),
      ...(signal && { signal }),
    });
    if (!reply.ok) return Promise.reject(await reply.text());
    return reply;
  }
}

/** Labels are written as JSON here; the vendor's are a secret of the plugin. */
function labelOf(text: string): string {
  try {
    const { sn, mode = null, sc = null, nc = null } = JSON.parse(text) as Record<string, string>;
    if (sn) return JSON.stringify({ sn, mode, sc, nc });
  } catch {
    // another code
  }
  throw 'This is no code of a camera';
}

const aboutOf = ([camera, channelId]: readonly unknown[]): About => ({
  deviceId: String((JSON.parse(String(camera)) as Camera).deviceId),
  channelId: String(channelId),
});

/** Each comes after its length, in four bytes. */
async function* picturesOf(reply: Promise<Response>): AsyncGenerator<Blob> {
  const reader = (await reply).body!.getReader();
  let rest = new Uint8Array();
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    const known = new Uint8Array(rest.length + part.value.length);
    known.set(rest);
    known.set(part.value, rest.length);
    rest = known;
    for (let end = endOf(rest); end <= rest.length; end = endOf(rest)) {
      yield new Blob([rest.slice(4, end)], { type: 'image/png' });
      rest = rest.slice(end);
    }
  }
}

const endOf = (bytes: Uint8Array): number => (bytes.length < 4 ? Infinity : 4 + new DataView(bytes.buffer, bytes.byteOffset).getUint32(0));
