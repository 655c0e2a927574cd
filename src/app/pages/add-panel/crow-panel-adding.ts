import { DestroyRef, Injectable, inject } from '@angular/core';
import type { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { renewBinding } from '#core/homes/crow-binding';
import { LoggerService } from '#core/screen/logger.service';
import { Navigation } from '#core/screen/navigation';
import { failureText, isOffline } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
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
  private readonly carryOut = carryOutOnce();

  /**
   * Resolves with the panel's name; with an empty one when the account has the panel already, perhaps under another name. Fails with
   * what the cloud says; with 401 when it wants the user's password.
   */
  async addPanel(token: string, form: CrowPanelForm): Promise<string> {
    const { name, remoteAccessPassword: remote_access_password, userCode: user_code, ...typed } = form.getRawValue();
    const mac = typed.mac.replaceAll(':', '');
    const body = { name, user_code, control_panel: { mac, remote_access_password } };
    const renew = () => renewBinding(this.sdk, token, { mac, user_code, remote_access_password });
    try {
      await this.carryOut(
        () => this.sdk.addPanel({ token, body }),
        () => renew().then(() => true),
      );
      return name;
    } catch (error) {
      if (failureText((error as HttpFailure).error).includes('exists')) {
        await renew();
        return '';
      }
      if ((error as HttpFailure).isSessionOver) await this.store.remove('access_token');
      throw error;
    }
  }

  /** Tells that the panel was added, and shows the list with it, unless the user is elsewhere by now. */
  async finish(name: string): Promise<void> {
    this.logger.showToast([this.tp.transform('PANEL'), name, this.tp.transform('ADDED_SUCC').toLowerCase()].filter(Boolean).join(' '), 1500, 'top');
    if (!this.destroyRef.destroyed) await this.navigation.toRoot('/start-panel');
  }

  tell(error: unknown, text: TextKey, duration = 3000): void {
    void this.logger.handleError(error);
    this.logger.say(isOffline(error) ? 'FAILED_CONNECT' : text, duration, 'top');
  }
}
