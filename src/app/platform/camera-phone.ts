import { Injectable, signal } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { Observable } from 'rxjs';
import { SETTINGS } from './settings.ts';

/** The camera vendor's own part of a phone's app. Each operation takes its arguments, then who hears of success and of failure. */
export type CameraPlugin = Record<string, (...values: unknown[]) => void>;

/** What only a phone can do for its cameras, by the names and with the arguments of the vendor's plugin. */
export interface PhoneCameras {
  /** From now on it shows live pictures with this token. */
  initialize(token: string): Promise<void>;
  call(operation: string, values: readonly unknown[]): Promise<unknown>;
  /** Tells of a camera with this id each time it is seen in the phone's network. */
  listenForSearchedDevices(deviceId: string): Observable<unknown>;
}

/** What Android wants to hear from the user before the plugin may do something: true or false when that was asked just now. */
export type Permitted = boolean | undefined;

interface PhoneGlobals {
  DahuaSDK?: CameraPlugin;
  cordova?: {
    plugins?: { permissions?: Record<string, (name: string, told: (answer: { hasPermission?: boolean }) => void, failed: (error: unknown) => void) => void> };
  };
}
const globals = globalThis as PhoneGlobals;

/** Stands for an answer that nobody can give here. */
const MARKER = 'NO_CAMERA_PLUGIN';
const NOBODY = { nc: null, sc: null, sn: null, mode: null };
const NEUTRAL: Readonly<Record<string, unknown>> = { parseQRcode: NOBODY, getSnapShot: 'null', getDevicesList: { count: 0, total: 0, deviceList: [] } };
const IMPOSSIBLE = ['getWifiListSoftAp', 'connectDeviceToWifi', 'connectPhoneToWifi'];

/** A phone whose app lacks the plugin, and a browser: no live pictures, and nothing to be found in the network. */
const WITHOUT_PLUGIN: PhoneCameras = {
  initialize: async () => undefined,
  call: async operation => {
    if (IMPOSSIBLE.includes(operation)) throw new Error(MARKER);
    return NEUTRAL[operation] ?? MARKER;
  },
  listenForSearchedDevices: () => new Observable(observer => observer.error(new Error(MARKER))),
};

/** The phone, as far as IP cameras need it. */
@Injectable({ providedIn: 'root' })
export class CameraPhone {
  /** Live pictures can be shown. */
  readonly canPlay = signal(!!SETTINGS.localClouds);

  private readonly found = this.findPlugin();
  private simulated?: Promise<PhoneCameras>;

  /** The vendor's plugin, if this app has it. A phone tells only when it is ready. */
  plugin(): Promise<CameraPlugin | undefined> {
    return this.found;
  }

  private async findPlugin(): Promise<CameraPlugin | undefined> {
    if (Capacitor.isNativePlatform()) await new Promise(ready => document.addEventListener('deviceready', ready, { once: true }));
    const plugin = globals.DahuaSDK;
    if (plugin) this.canPlay.set(true);
    return plugin;
  }

  /** What stands in for the plugin: nothing, or the cameras of this machine's clouds. */
  standIn(): Promise<PhoneCameras> {
    if (!SETTINGS.localClouds) return Promise.resolve(WITHOUT_PLUGIN);
    return (this.simulated ??= import('./simulated-cameras.ts').then(({ SimulatedCameras }) => new SimulatedCameras(WITHOUT_PLUGIN)));
  }

  /** Asks for one of Android's permissions, when the plugin is there and the user wasn't asked yet. */
  async askPermission(name: string): Promise<Permitted> {
    const { permissions } = globals.cordova?.plugins ?? {};
    if (!permissions || !(await this.plugin())) return undefined;
    const ask = (question: string) =>
      new Promise<{ hasPermission?: boolean }>((resolve, reject) => permissions[question]!(`android.permission.${name}`, resolve, reject));
    if ((await ask('checkPermission')).hasPermission !== false) return undefined;
    return !!(await ask('requestPermission')).hasPermission;
  }
}
