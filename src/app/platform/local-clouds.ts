import { SETTINGS } from './settings.ts';

/** Ports of the clouds on this machine. */
export interface LocalClouds {
  clouds: number;
  auth: number;
  documents: number;
  database: number;
  files: number;
}

let known: LocalClouds | undefined;
let asked: Promise<LocalClouds | undefined> | undefined;

/** Nothing in a release. */
export function localClouds(): Promise<LocalClouds | undefined> {
  if (!SETTINGS.localClouds) return Promise.resolve(undefined);
  return (asked ??= fetch('cloud.json')
    .then(reply => reply.json() as Promise<LocalClouds>)
    .then(ports => (known = ports))
    .catch(error => {
      asked = undefined;
      throw error;
    }));
}

/** For modules that may not wait while they load: whoever loads them has waited for `localClouds()`. */
export function localPorts(): LocalClouds | undefined {
  if (SETTINGS.localClouds && !known) throw new Error('Nobody has waited for the local clouds');
  return known;
}

/** Where an outside address is really reached: itself, or its stand-in on this machine. For requests and pictures. */
export function outsideAddress(address: string): string {
  return known ? address.replace(/^(?:https|wss):\/\/([^/?#]+)/, `http://localhost:${known.clouds}/$1`) : address;
}
