import { DestroyRef, Injectable, inject } from '@angular/core';
import { pause } from '#platform/pause';
import { LoggerService } from '#core/screen/logger.service';
import type { FoundCamera } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { cameraOrders } from '../camera-orders.ts';
import { isAddedByCode, needsPassword, type Card } from './next-step.ts';
import { PairingState, type ShownCard } from './pairing-state.ts';

/** Seconds that people wait at most for the camera's own network, and for a listening camera; and that a phone gets to join a network. */
const [HOTSPOT, LISTENING, JOINING] = [90, 60, 15];

/**
 * Brings a new camera into the home's wireless network. The phone broadcasts which one, or tells it in the camera's own network, the
 * "hotspot". Each way answers with what follows; undefined when that is on the screen already (the networks to choose from), or when the
 * person has gone on to something else.
 */
@Injectable()
export class NetworkJoining {
  private readonly cameras = inject(DahuaDevicesService);
  private readonly logger = inject(LoggerService);
  private readonly order = cameraOrders();
  private readonly state = inject(PairingState);

  /** The camera is told the home's network in its own one, not by a broadcast. */
  private usesHotspot = false;

  constructor() {
    const { state } = this;
    void state.quietly(() => this.cameras.askPhone(sdk => sdk.startSearchService()));
    inject(DestroyRef).onDestroy(async () => {
      await state.quietly(() => this.cameras.askPhone(sdk => sdk.stopSearchService()));
      await state.quietly(() => this.cameras.askPhone(sdk => sdk.stopSmartConfig()));
    });
  }

  /** The name of the phone's network; "null" without one, undefined when the phone doesn't tell. */
  async phoneWifi(): Promise<string | undefined> {
    const { hotspot, label } = this.state;
    const name = (await this.state.quietly(() => this.cameras.askPhone(sdk => sdk.checkWifi()))) || undefined;
    // People may begin anew inside the camera's own network, where no guide can be read that would tell its name.
    if (!hotspot() && name?.endsWith(`-${label()!.serial}`)) hotspot.set(name);
    return name;
  }

  /** Whether the phone is still in the camera's own network, which may lead nowhere else. */
  async isInHotspot(): Promise<boolean> {
    const name = await this.phoneWifi();
    return !!name && name === this.state.hotspot();
  }

  /** The camera, if the phone sees it in its network; else null. When the phone can't tell, what it saw before counts. */
  async find(): Promise<FoundCamera | null> {
    const { state } = this;
    const { serial } = state.label()!;
    const found = await state.quietly(() => this.cameras.askPhone(sdk => sdk.getDeviceNetInfo(serial)));
    if (found !== undefined) {
      state.found.set(found);
      state.log('DAHUA_ADD_DEVICE_NETINFOEX', { deviceNetInfoEx: found });
    }
    return state.found() ?? null;
  }

  /** Tells the camera the home's network and its password, by whichever way it listens. */
  async handOver(ssid: string, password: string, typedCode: string): Promise<'cloud' | 'again' | 'failed' | undefined> {
    const { state } = this;
    const isCurrent = state.beginWork();
    const { serial, safetyCode } = state.label()!;
    const { usesHotspot } = this;
    try {
      if (usesHotspot) {
        const code = state.codeOf(state.info()!) || typedCode;
        await this.order(sdk => sdk.connectDeviceToWifi(ssid, password, serial, code, !!safetyCode));
      } else await this.order(sdk => sdk.startSmartConfig(serial, ssid, password));
    } catch (error) {
      if (!isCurrent()) return undefined;
      this.logger.tell(error);
      return 'failed';
    }
    if (!isCurrent()) return undefined;
    state.wasTold.set(true);
    return usesHotspot ? 'cloud' : this.untilHeard();
  }

  /** Waits until the camera has joined. "Cancel" only shortens the wait: the camera may be there already. */
  private async untilHeard(): Promise<'again' | 'failed' | undefined> {
    const isCurrent = await this.untilFound('listening', LISTENING);
    if (!isCurrent()) return undefined;
    await this.order(sdk => sdk.stopSmartConfig()).catch(error => this.logger.tell(error));
    const found = this.state.found() ?? (await this.find());
    if (!isCurrent()) return undefined;
    return found ? 'again' : 'failed';
  }

  /** Shows a card with a wait, which ends early when the phone sees the camera. Returns `isCurrent` of that step. */
  private async untilFound(card: ShownCard, seconds: number): Promise<() => boolean> {
    const { state } = this;
    const isCurrent = state.show(card, seconds);
    const wait = state.wait()!;
    const { serial } = state.label()!;
    const search = await state.quietly(() => this.cameras.askPhone(async sdk => sdk.listenForSearchedDevices(serial)));
    const listening = search?.subscribe({
      next: found => {
        state.found.set(found);
        state.log('DAHUA_ADD_DEVICE_NETINFOEX', { deviceNetInfoEx: found });
        wait.end('found');
      },
      error: error => void this.logger.handleError(error, true),
    });
    await wait.over;
    listening?.unsubscribe();
    return isCurrent;
  }

  /** From now on the phone broadcasts the home's network, and no longer tells it in the camera's own one. */
  leaveHotspot(): void {
    this.usesHotspot = false;
  }

  async byHotspot(typedCode: string): Promise<Card | undefined> {
    const { state } = this;
    if (!state.hotspot()) return 'failed';
    this.usesHotspot = true;
    let isCurrent = state.beginWork();
    const isThere = (await this.isInHotspot()) && !!(await this.find());
    if (!isCurrent()) return undefined;
    if (!isThere) {
      const waiting = this.untilFound('hotspot', HOTSPOT);
      void this.connectPhone();
      isCurrent = await waiting;
    }
    const found = isCurrent() && (state.found() ?? (await this.find()));
    const wifi = found && state.wasTold() && (await this.phoneWifi());
    if (!isCurrent()) return undefined;
    if (!found) return 'failed';
    // The phone sees the camera, and isn't in the camera's own network: so the camera has joined the home's, which it was told before.
    // A phone that doesn't name its network may still be in the camera's.
    if (wifi && wifi !== 'null' && wifi !== state.hotspot()) return 'cloud';
    const info = state.info()!;
    const code = state.codeOf(info);
    if (needsPassword(found) && !isAddedByCode({ info, code })) return 'first-password';
    if (!needsPassword(found) && !(code || typedCode).trim()) return 'password';
    await this.readNetworks(needsPassword(found) ? '' : code || typedCode, needsPassword(found));
    return undefined;
  }

  async connectPhone(): Promise<void> {
    const { state } = this;
    const isCurrent = state.present();
    state.joinsByHand.set(false);
    state.log('CONNECT_PHONE_TOWIFI', { SoftAPModeWifiName: state.hotspot() });
    const { safetyCode } = state.label()!;
    const isAsked = await state.quietly(async () => {
      await this.cameras.askPhone(sdk => sdk.connectPhoneToWifi(state.hotspot(), safetyCode));
      return true;
    });
    if (isAsked) await pause(JOINING * 1000);
    const currWifi = isCurrent() ? await this.phoneWifi() : undefined;
    if (!isCurrent()) return;
    state.log('DAHUA_ADD_DEVICE_CURRWIFI', { currWifi });
    state.joinsByHand.set(currWifi !== state.hotspot());
  }

  private async readNetworks(password: string, isNew: boolean): Promise<void> {
    const { state } = this;
    const isCurrent = state.show('networks');
    state.networks.set([]);
    state.isBusy.set(true);
    try {
      const list = await this.order(sdk => sdk.getWifiListSoftAp(password, isNew));
      state.log('DAHUA_ADD_DEVICE_WIFILISTSOFTAP', { wifiList: list });
      if (isCurrent()) state.networks.set(list.map(({ wlanSSID }) => wlanSSID));
    } catch (error) {
      if (isCurrent()) this.logger.tell(error);
    }
    if (isCurrent()) state.isBusy.set(false);
  }
}
