import { Injectable, inject } from '@angular/core';
import { LoggerService } from '#core/logger.service';
import { Navigation } from '#core/navigation';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import { SdkService } from '#sdk/sdk.service';
import type { CrowPanelForm } from './crow-panel-fields.component.ts';

/** Adds panels to an account of the Crow cloud. */
@Injectable({ providedIn: 'root' })
export class CrowPanelAdding {
  private readonly logger = inject(LoggerService);
  private readonly navigation = inject(Navigation);
  private readonly sdk = inject(SdkService);
  private readonly tp = inject(TranslatePipe);

  /** Fails with what the cloud says. */
  async addPanel(token: string, form: CrowPanelForm): Promise<void> {
    const { mac, name, remoteAccessPassword: remote_access_password, userCode: user_code } = form.getRawValue();
    await this.sdk.addPanel({ token, body: { name, user_code, control_panel: { mac: mac.replaceAll(':', ''), remote_access_password } } });
  }

  /** Tells it, and shows the list with the new panel. */
  async finish(name = ''): Promise<void> {
    this.logger.showToast([this.tp.transform('PANEL'), name, this.tp.transform('ADDED_SUCC').toLowerCase()].filter(Boolean).join(' '), 1500, 'top');
    await this.navigation.toRoot('/start-panel');
  }

  tell(error: unknown, text: TextKey, duration = 3000): void {
    void this.logger.handleError(error);
    this.logger.showToast(this.tp.transform(text), duration, 'top');
  }
}
