import { Injectable, Injector, inject, signal } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { Observable } from 'rxjs';
import { SETTINGS } from '#platform/settings';
import { simulatedPhone } from './simulated-phone.ts';

/**
 * What only a phone can do for its cameras, by the names, with the arguments and the answers of the vendor's plugin: records
 * travel as JSON. A failure is the text that the plugin gave.
 */
export interface PhoneCameras {
  call(operation: string, values: readonly unknown[]): Promise<unknown>;
  /** For what goes on telling. */
  listen(operation: string, values: readonly unknown[]): Observable<unknown>;
}

type Told = (text: unknown) => void;
/** Each operation takes its arguments, then who hears of success, then who hears of failure. */
type CameraPlugin = Record<string, (...values: unknown[]) => void>;
type PermissionPlugin = Record<
  'checkPermission' | 'requestPermission',
  (name: string, told: (answer: { hasPermission?: boolean }) => void, failed: Told) => void
>;
/** The plugins put themselves there. */
const globals = globalThis as { DahuaSDK?: CameraPlugin; cordova?: { plugins?: { permissions?: PermissionPlugin } } };

const native = (plugin: CameraPlugin): PhoneCameras => ({
  call: (operation, values) => new Promise((resolve, reject) => plugin[operation]!(...values, resolve, reject)),
  listen: (operation, values) =>
    new Observable(observer =>
      plugin[operation]!(
        ...values,
        (text: unknown) => observer.next(text),
        (text: unknown) => observer.error(text),
      ),
    ),
});

/** Stands for an answer that nobody can give here. */
const MARKER = 'NO_CAMERA_PLUGIN';
const ANSWERS: Readonly<Record<string, string>> = {
  getSnapShot: 'null',
  parseQRcode: '{"nc":null,"sc":null,"sn":null,"mode":null}',
  getDevicesList: '{"count":0,"total":0,"deviceList":[]}',
};
const IMPOSSIBLE = ['getWifiListSoftAp', 'connectDeviceToWifi', 'connectPhoneToWifi'];

/** For browsers, and for phones whose app lacks the plugin: no live pictures, and nothing to be found in the network. */
export const NO_CAMERAS: PhoneCameras = {
  call: (operation, _values) => (IMPOSSIBLE.includes(operation) ? Promise.reject(MARKER) : Promise.resolve(ANSWERS[operation] ?? MARKER)),
  listen: () => new Observable(observer => observer.error(MARKER)),
};

/** The phone, as far as IP cameras need it. */
@Injectable({ providedIn: 'root' })
export class CameraPhone {
  private readonly injector = inject(Injector);

  /** How many of the plugin's own screens cover the app: people haven't left it. */
  screens = 0;

  /** Live pictures can be shown. */
  readonly canPlay = signal(!!SETTINGS.localClouds);
  private readonly plugin = this.findPlugin();
  private standIn?: Promise<PhoneCameras>;

  /** The vendor's plugin is there: it also asks the cameras' platform. A phone tells only when it is ready. */
  async hasPlugin(): Promise<boolean> {
    return !!(await this.plugin);
  }

  async cameras(): Promise<PhoneCameras> {
    return (await this.plugin) ?? (this.standIn ??= this.simulated());
  }

  private async findPlugin(): Promise<PhoneCameras | undefined> {
    if (Capacitor.isNativePlatform()) await new Promise(ready => document.addEventListener('deviceready', ready, { once: true }));
    if (!globals.DahuaSDK) return undefined;
    this.canPlay.set(true);
    return native(globals.DahuaSDK);
  }

  /** In development the clouds of this machine hold the cameras. */
  private async simulated(): Promise<PhoneCameras> {
    if (!SETTINGS.localClouds) return NO_CAMERAS;
    const { SimulatedCameras } = await import('./simulated-cameras.ts');
    return new SimulatedCameras(this.injector);
  }

  /** Asks for one of Android's permissions, which only the plugin needs. Undefined: there was nothing to ask. */
  async askPermission(name: string): Promise<boolean | undefined> {
    const permissions = globals.cordova?.plugins?.permissions;
    if (!permissions || !(await this.hasPlugin())) return SETTINGS.localClouds ? simulatedPhone().permissions?.[name] : undefined;
    const ask = (question: keyof PermissionPlugin) =>
      new Promise<{ hasPermission?: boolean }>((resolve, reject) => permissions[question](`android.permission.${name}`, resolve, reject));
    if ((await ask('checkPermission')).hasPermission !== false) return undefined;
    return !!(await ask('requestPermission')).hasPermission;
  }
}
