import { inject } from '@angular/core';
import { catchError, from, map, switchMap, throwError, type Observable } from 'rxjs';
import { CameraPhone } from '#platform/phone/camera-phone';
import { SETTINGS } from '#platform/settings';
import { within } from '#core/changing/within';
import { OPERATIONS, type Holder, type Operation, type Operations } from './camera-operations.ts';
import { FoundCamera } from './camera-records.ts';
import { CameraFailure, Easy4ipService } from './easy4ip.service.ts';

const { cameraAppId, cameraAppSecret, cameraPlatformUrl } = SETTINGS;
/** Milliseconds. The plugin says nothing of a camera that never answers. */
const PATIENCE = 60_000;
/** Operations that open a screen of the plugin. They may answer only when people close it. */
const SCREENS = ['openDevicePlay', 'openDeviceDetail'];
const PERMISSIONS = 'Alarm,Config,Ptz,Capture,Upgrade,Format,Real,RecordReplay,Talk,DevControl';

/** Calls the operations for one panel's account, whose tokens it keeps in memory alone. */
class Caller {
  private readonly easy4ip = inject(Easy4ipService);
  private readonly phone = inject(CameraPhone);
  readonly #tokens: Record<Holder, string> = { admin: '', subAccount: '' };
  #openid = '';

  setAdminToken(token: string): void {
    this.#tokens.admin = token;
  }

  setSubAccountToken(openid: string, token: string): void {
    [this.#openid, this.#tokens.subAccount] = [openid, token];
  }

  clearToken(): void {
    this.setAdminToken('');
    this.setSubAccountToken('', '');
  }

  /** The app's own token. */
  async getToken(): Promise<string> {
    if (this.#tokens.admin) return this.#tokens.admin;
    const values = [cameraAppId, cameraAppSecret, cameraPlatformUrl] as const;
    return (await this.phone.hasPlugin()) ? String(await this.askPhone('getToken', values)) : this.easy4ip.getToken(...values);
  }

  /** The token of a panel's account. It counts only when the caller passes it to `setSubAccountToken`. */
  async getSubAccountToken(openid: string): Promise<string> {
    const { admin, subAccount } = this.#tokens;
    if (subAccount && openid === this.#openid) return subAccount;
    const values = [admin, openid] as const;
    return (await this.phone.hasPlugin()) ? String(await this.askPhone('getSubAccountToken', values)) : this.easy4ip.getSubAccountToken(...values);
  }

  /** Must come before live and single pictures, which the plugin gets with this account's token. */
  async initializeSDK(): Promise<void> {
    await this.askPhone('initialize', [this.#tokens.subAccount]);
  }

  /** Emits each time that this camera is seen in the phone's network, and never completes. */
  listenForSearchedDevices(deviceId: string): Observable<FoundCamera> {
    return from(this.phone.cameras()).pipe(
      switchMap(cameras => cameras.listen('listenForSearchedDevices', [deviceId])),
      catchError(text => throwError(() => failureOf(text))),
      map(text => FoundCamera.parse(parsed(text))),
    );
  }

  /** Gives a panel's account all rights on a camera. */
  async addDeviceToSubAccount(deviceId: string, openid: string): Promise<void> {
    const policy = { statement: [{ permission: PERMISSIONS, resource: [`dev:${deviceId}`] }] };
    await this.call('addDeviceToSubAccount', OPERATIONS.addDeviceToSubAccount, [openid, policy]);
  }

  async call(name: string, operation: Operation, values: readonly unknown[]): Promise<unknown> {
    const { token, reply, isForPhones } = operation;
    if (!isForPhones && !(await this.phone.hasPlugin())) return read(reply, await this.askPlatform(name, operation, values));
    const answer = await this.askPhone(name, [...(token ? [this.#tokens[token]] : []), ...values.map(asText)]);
    return read(reply, reply === 'loose' ? parsedIfJson(answer) : typeof reply === 'string' ? answer : parsed(answer));
  }

  private async askPhone(operation: string, values: readonly unknown[]): Promise<unknown> {
    const cameras = await this.phone.cameras();
    const answer = cameras.call(operation, values).catch(text => Promise.reject(failureOf(text)));
    if (!SCREENS.includes(operation)) return within(PATIENCE, answer);
    this.phone.screens++;
    return answer.finally(() => this.phone.screens--);
  }

  private askPlatform(name: string, { takes, sends = takes, method = name, token, webToken = token, fixed }: Operation, values: readonly unknown[]) {
    const params = Object.fromEntries(sends.map(argument => [argument, values[takes.indexOf(argument)]]));
    return this.easy4ip.makePost(method, { token: this.#tokens[webToken!], ...params, ...fixed });
  }
}

function read(reply: Operation['reply'], answer: unknown): unknown {
  if (reply === 'nothing') return undefined;
  return typeof reply === 'string' ? answer : reply.parse(answer);
}

/** The plugin takes records as JSON. */
const asText = (value: unknown) => (typeof value === 'object' && value !== null ? JSON.stringify(value) : value);
const parsed = (text: unknown): unknown => JSON.parse(String(text));

function parsedIfJson(text: unknown): unknown {
  try {
    return parsed(text);
  } catch {
    return text;
  }
}

function failureOf(text: unknown): unknown {
  const failure = parsedIfJson(text) as { code?: unknown; msg?: unknown } | string | null;
  if (typeof failure !== 'object' || !failure?.code) return new Error(String(text));
  return new CameraFailure(String(failure.code), String(failure.msg ?? ''));
}

// One method for each operation.
for (const [name, operation] of Object.entries(OPERATIONS)) {
  if (name in Caller.prototype) continue;
  const value = function (this: Caller, ...values: unknown[]) {
    return this.call(name, operation as Operation, values);
  };
  Object.defineProperty(Caller.prototype, name, { value, writable: true, configurable: true });
}
const NamedCaller = Caller as unknown as new () => Omit<Caller, 'call'> & Omit<Operations, keyof Caller>;

/**
 * Every operation of the cameras by its name, see `camera-operations.ts`. Where the phone's app has the vendor's plugin, that does
 * the work; else the platform is asked on the web, and what takes a phone is left to its stand-in.
 *
 * Pages reach it by `DahuaDevicesService.ask`, which renews tokens that have run out.
 */
export class DahuaSDKService extends NamedCaller {}
