import type { UpdatePlugin } from './app-update.ts';
import { changeSimulatedPhone, simulatedPhone } from './simulated-phone.ts';

type Listener = Parameters<UpdatePlugin['addListener']>[1];
let listener: Listener | undefined;

/** The store of a simulated phone. The browser asks whether the update is wanted; then it is there at once. */
export const simulatedUpdates: UpdatePlugin = {
  getAppUpdateInfo: async () => {
    const { update, app } = simulatedPhone();
    const [currentVersionName, currentVersionCode] = [app?.versionNumber ?? '', app?.versionCode ?? ''];
    if (!update || update.isInstalled) return { currentVersionName, currentVersionCode, updateAvailability: 1 };
    return { currentVersionName, currentVersionCode, updateAvailability: 2, flexibleUpdateAllowed: true, availableVersionCode: update.versionCode };
  },
  startFlexibleUpdate: async () => {
    const isWanted = confirm(`Simulated phone: install version ${simulatedPhone().update?.versionCode}?`);
    if (isWanted) setTimeout(() => listener?.({ installStatus: 11, bytesDownloaded: undefined, totalBytesToDownload: undefined }));
    return { code: isWanted ? 0 : 1 };
  },
  completeFlexibleUpdate: async () => changeSimulatedPhone({ update: { ...simulatedPhone().update!, isInstalled: true } }),
  addListener: async (_, heard) => {
    listener = heard;
    return { remove: async () => void (listener = undefined) };
  },
};
