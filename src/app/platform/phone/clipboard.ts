/*
 * Puts text on the clipboard through Capacitor's plugin, loaded on demand; failures reach the
 * caller.
 */
import { Injectable } from '@angular/core';

/** What people paste elsewhere. */
@Injectable({ providedIn: 'root' })
export class Clipboard {
  async write(text: string): Promise<void> {
    const { Clipboard } = await import('@capacitor/clipboard');
    await Clipboard.write({ string: text });
  }
}
