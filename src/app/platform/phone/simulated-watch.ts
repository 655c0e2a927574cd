import type { BackgroundGeolocationPlugin, CallbackError, Location } from '@capgo/background-geolocation';
import { WebPlugin } from '@capacitor/core';
import { changeSimulatedPhone, simulatedPhone } from './simulated-phone.ts';

type Told = Parameters<BackgroundGeolocationPlugin['start']>[1];

/** The positions that a simulated phone goes on telling in a pocket. As on a phone, its watch outlives the page that began it. */
class SimulatedWatch extends WebPlugin {
  private watch?: number;

  /** A refusal comes where the positions would. */
  async start(_: object, told: Told): Promise<void> {
    const { isWatched, isLocationOff } = simulatedPhone();
    const refuse = (message: string, code: string) => told(undefined, Object.assign(new Error(message), { code }) as CallbackError);
    if (isWatched) return refuse('Service already started', 'ALREADY_STARTED');
    if (isLocationOff) return refuse('Location services disabled.', 'NOT_AUTHORIZED');
    changeSimulatedPhone({ isWatched: true });
    this.watch = navigator.geolocation.watchPosition(({ coords, timestamp }) =>
      told({ latitude: coords.latitude, longitude: coords.longitude, bearing: coords.heading, time: timestamp } as Location),
    );
  }

  async stop(): Promise<void> {
    if (this.watch !== undefined) navigator.geolocation.clearWatch(this.watch);
    changeSimulatedPhone({ isWatched: false });
  }
}

/** One for all: calls that come before the first one is answered would each get their own. */
export const simulatedWatch = new SimulatedWatch();
