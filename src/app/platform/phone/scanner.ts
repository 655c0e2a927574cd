import { Injectable } from '@angular/core';
import type { CapacitorBarcodeScannerPlugin } from '@capacitor/barcode-scanner';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { SETTINGS } from '#platform/settings';
import { changeSimulatedPhone, simulatedPhone } from './simulated-phone.ts';

/** The plugin's own script would bring along a scanner for browsers, as heavy as the rest of the app. */
const plugin = registerPlugin<CapacitorBarcodeScannerPlugin>('CapacitorBarcodeScanner');
/** The plugin looks for one kind or for all of them. Some devices have a PDF 417 code. */
const KINDS = { QR: 0, any: 17 };
export type CodeKind = keyof typeof KINDS;
const BACK = 1;
const PORTRAIT = 1;
const CLOSED = 'OS-PLUG-BARC-0006';

/** The phone's camera, as a reader of codes. */
@Injectable({ providedIn: 'root' })
export class Scanner {
  /** What the code says; undefined when the scanner was closed. `instructions` stand beside the picture. */
  async scan(instructions: string, kind: CodeKind = 'QR'): Promise<string | undefined> {
    if (!Capacitor.isNativePlatform()) return simulate(instructions);
    try {
      const options = { scanInstructions: instructions, scanButton: false, scanText: ' ', cameraDirection: BACK, scanOrientation: PORTRAIT };
      return (await plugin.scanBarcode({ ...options, hint: KINDS[kind] })).ScanResult;
    } catch (error) {
      if ((error as { code?: string }).code === CLOSED) return undefined;
      throw error;
    }
  }
}

async function simulate(instructions: string): Promise<string | undefined> {
  if (!SETTINGS.localClouds) throw new Error('There is no scanner');
  const [next, ...scans] = simulatedPhone().scans ?? [];
  if (next !== undefined) changeSimulatedPhone({ scans });
  const seen = next === undefined ? await (await import('./simulated-scanner.ts')).askForCode(instructions) : next;
  if (typeof seen === 'object' && seen !== null) throw new Error(seen.error);
  return seen ?? undefined;
}
