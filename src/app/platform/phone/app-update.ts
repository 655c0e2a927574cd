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
  private isWaiting = false;

  /** The number of the newer version; undefined when there is none. `mayEnd`: asked before an update ends the app. */
  async offered(mayEnd: () => boolean): Promise<string | undefined> {
    const { updates } = await (this.plugin ??= load());
    const { updateAvailability, flexibleUpdateAllowed, availableVersionCode, installStatus } = await updates.getAppUpdateInfo();
    if (installStatus === DOWNLOADED) this.installUnseen(updates, mayEnd);
    return updateAvailability === AVAILABLE && flexibleUpdateAllowed ? availableVersionCode : undefined;
  }

  /** Shows the offer, and tells what became of it; false when it couldn't be shown. The download disturbs nobody. */
  async start(mayEnd: () => boolean): Promise<string | false> {
    const { updates } = await (this.plugin ??= load());
    const listener = await updates.addListener('onFlexibleUpdateStateChange', ({ installStatus }) => {
      if (installStatus !== DOWNLOADED) return;
      void listener.remove();
      this.installUnseen(updates, mayEnd);
    });
    const { code } = await updates.startFlexibleUpdate();
    if (code !== 0) void listener.remove();
    return ANSWERS[code] ?? false;
  }

  /** Never while somebody looks at the app, and may want to disarm. */
  private installUnseen(updates: UpdatePlugin, mayEnd: () => boolean): void {
    if (this.isWaiting) return;
    this.isWaiting = true;
    const install = () => {
      if (document.visibilityState === 'visible' || !mayEnd()) return;
      document.removeEventListener('visibilitychange', install);
      this.isWaiting = false;
      updates.completeFlexibleUpdate().catch(() => undefined); // it is offered again
    };
    document.addEventListener('visibilitychange', install);
    install();
  }
}

/** A plugin answers to every name, also to "then": so it must not be what a promise holds. */
async function load(): Promise<{ updates: UpdatePlugin }> {
  if (!Capacitor.isNativePlatform()) return { updates: (await import('./simulated-update.ts')).simulatedUpdates };
  return { updates: (await import('@capawesome/capacitor-app-update')).AppUpdate };
}
