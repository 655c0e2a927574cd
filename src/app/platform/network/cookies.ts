import { Capacitor, CapacitorCookies } from '@capacitor/core';

/** A phone keeps the clouds' cookies, and would send them for the next person, too. No request needs one. */
export async function forgetCookies(): Promise<void> {
  if (Capacitor.isNativePlatform()) await CapacitorCookies.clearAllCookies().catch(() => undefined);
}
