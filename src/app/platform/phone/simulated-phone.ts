/**
 * A phone for browsers: what a test, or a developer's hand, says that the phone does. It is kept under "simulated-phone",
 * so that it outlives a reload. A release never asks for it.
 */
export interface SimulatedPhone {
  /** Plays the native shell of this platform; without it the app knows that it runs in a browser. */
  native?: 'ios' | 'android';
  /** The app's data; without it the plugin fails. */
  app?: { name: string; packageName: string; versionNumber: string; versionCode: string };
  /** What the next scans see; null when the scanner was closed, { error } when it fails. */
  scans?: (string | null | { error: string })[];
  /** What the app has saved in the photo album; null when the user doesn't allow it. */
  pictures?: { name: string; album: string }[] | null;
  /** The user doesn't allow push messages. */
  refusesPush?: boolean;
  /** Its address for them, from the clouds of this machine. */
  pushToken?: string | undefined;
  /** What the user answers when Android asks for them; what isn't here was asked before. */
  permissions?: Record<string, boolean>;
  /** The push message whose tap opens the app with the next start. */
  openedBy?: Record<string, string> | undefined;
  /** A newer version of the app that the store offers. */
  update?: { versionCode: string; isInstalled?: boolean };
  /** It tells the app its positions, also in a pocket. */
  isWatched?: boolean;
  /** The user has switched off the location, or allows only the approximate one. */
  isLocationOff?: boolean;
  /** What the app gave a widget of the home screen. */
  widget?: string;
}

const KEY = 'simulated-phone';

export function simulatedPhone(): SimulatedPhone {
  return JSON.parse(localStorage.getItem(KEY) ?? '{}') as SimulatedPhone;
}

export function changeSimulatedPhone(change: Partial<SimulatedPhone>): void {
  localStorage.setItem(KEY, JSON.stringify({ ...simulatedPhone(), ...change }));
}
