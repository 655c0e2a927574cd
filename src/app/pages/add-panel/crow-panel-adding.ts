import { DestroyRef, Injectable, inject } from '@angular/core';
import type { HttpFailure } from '#platform/http';
import { Store } from '#platform/store';
import { isOffline } from '#core/failure-text';
import { LoggerService } from '#core/logger.service';
import { Navigation } from '#core/navigation';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import { SdkService } from '#sdk/sdk.service';
import type { CrowPanelForm } from './crow-panel-fields.component.ts';

/** Adds panels to an account of the Crow cloud. */
@Injectable()
export class CrowPanelAdding {
  private readonly destroyRef = inject(DestroyRef);
  private readonly logger = inject(LoggerService);
  private readonly navigation = inject(Navigation);
  private readonly sdk = inject(SdkService);
  private readonly store = inject(Store);
  private readonly tp = inject(TranslatePipe);

  /** Fails with what the cloud says; with 401 when it wants the user's password. */
  async addPanel(token: string, form: CrowPanelForm): Promise<void> {
    const { mac, name, remoteAccessPassword: remote_access_password, userCode: user_code } = form.getRawValue();
    const body = { name, user_code, control_panel: { mac: mac.replaceAll(':', ''), remote_access_password } };
    try {
      await this.sdk.addPanel({ token, body });
    } catch (error) {
      if ((error as HttpFailure).isSessionOver) await this.store.remove('access_token');
      throw error;
    }
  }

  /** Tells it, and shows the list with the new panel, unless the user is elsewhere by now. */
  async finish(name = ''): Promise<void> {
    this.logger.showToast([this.tp.transform('PANEL'), name, this.tp.transform('ADDED_SUCC').toLowerCase()].filter(Boolean).join(' '), 1500, 'top');
    if (!this.destroyRef.destroyed) await this.navigation.toRoot('/start-panel');
  }

  tell(error: unknown, text: TextKey, duration = 3000): void {
    void this.logger.handleError(error);
    this.logger.showToast(this.tp.transform(isOffline(error) ? 'FAILED_CONNECT' : text), duration, 'top');
  }
}
