import { Injectable, inject } from '@angular/core';
import { Scanner, type CodeKind } from '#platform/phone/scanner';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** QR codes that people hold before the camera: of invitations, hubs and devices. */
@Injectable({ providedIn: 'root' })
export class ScanService {
  private readonly overlays = inject(Overlays);
  private readonly scanner = inject(Scanner);
  private readonly tp = inject(TranslatePipe);

  /** What the code says; undefined when people closed the scanner. Fails when the camera does. "any": also other codes than QR. */
  async scan(kind: CodeKind = 'QR'): Promise<string | undefined> {
    const text = await this.scanner.scan(this.tp.transform('SCAN_INFO'), kind);
    if (text !== undefined) this.overlays.showToast(this.tp.transform('SCANNED_SUCC'), 500);
    return text;
  }
}
