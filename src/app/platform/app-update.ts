import { Injectable } from '@angular/core';
import type { AppUpdatePlugin } from '@capawesome/capacitor-app-update';
import { Capacitor } from '@capacitor/core';

export type UpdatePlugin = Pick<AppUpdatePlugin, 'getAppUpdateInfo' | 'startFlexibleUpdate' | 'completeFlexibleUpdate' | 'addListener'>;

/** The plugin's numbers. Its own script comes only on a phone. */
const AVAILABLE = 2;
const DOWNLOADED = 11;
const ANSWERS: readonly string[] = ['UPDATE_ACCEPTED', 'UPDATE_CANCELED', 'UPDATE_FAILED'];

/** Newer versions of the app, as the store of an Android phone offers them. */
@Injectable({ providedIn: 'root' })
export class AppUpdate {
  private plugin?: Promise<{ updates: UpdatePlugin }>;

  /** The number of the newer version; undefined when there is none. */
  async offered(): Promise<string | undefined> {
    const { updates } = await (this.plugin ??= load());
    const { updateAvailability, flexibleUpdateAllowed, availableVersionCode, installStatus } = await updates.getAppUpdateInfo();
    if (installStatus === DOWNLOADED) installUnseen(updates);
    return updateAvailability === AVAILABLE && flexibleUpdateAllowed ? availableVersionCode : undefined;
  }

  /** Shows the offer, and tells what became of it; false when it couldn't be shown. The download disturbs nobody. */
  async start(): Promise<string | false> {
    const { updates } = await (this.plugin ??= load());
    const listener = await updates.addListener('onFlexibleUpdateStateChange', ({ installStatus }) => {
      if (installStatus !== DOWNLOADED) return;
      void listener.remove();
      installUnseen(updates);
    });
    const { code } = await updates.startFlexibleUpdate();
    if (code !== 0) void listener.remove();
    return ANSWERS[code] ?? false;
  }
}

/** A plugin answers to every name, also to "then": so it must not be what a promise holds. */
async function load(): Promise<{ updates: UpdatePlugin }> {
  if (!Capacitor.isNativePlatform()) return { updates: (await import('./simulated-update.ts')).simulatedUpdates };
  return { updates: (await import('@capawesome/capacitor-app-update')).AppUpdate };
}

/** It ends the app: never while somebody looks at it, and may want to disarm. */
function installUnseen(updates: UpdatePlugin): void {
  const install = () => {
    if (document.visibilityState === 'visible') return;
    document.removeEventListener('visibilitychange', install);
    updates.completeFlexibleUpdate().catch(() => undefined); // it is offered again
  };
  document.addEventListener('visibilitychange', install);
  install();
}
