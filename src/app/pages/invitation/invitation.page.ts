import { Component, DestroyRef, inject, signal } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { Device } from '#platform/phone/device';
import { LoggerService } from '#core/screen/logger.service';
import { Navigation } from '#core/screen/navigation';
import { ThemeService } from '#core/screen/theme.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { requiredText } from '#ui/fields/required-text';
import { ScanService } from '#ui/fields/scan.service';
import { TitleFrameComponent } from '#ui/frames/title-frame.component';
import { CrowJoining } from './crow-joining.ts';
import { HubJoining } from './hub-joining.ts';
import { JoinDialogs } from './join-dialogs.ts';
import { Joining } from './joining.ts';
import { TycoJoining } from './tyco-joining.ts';

/** Who was invited to an alarm system joins it here, with the PIN or the QR code of the invitation. */
@Component({
  selector: 'app-invitation',
  templateUrl: './invitation.page.html',
  styleUrl: './invitation.page.css',
  providers: [CrowJoining, HubJoining, JoinDialogs, Joining, TycoJoining],
  imports: [BusyButtonComponent, IonButton, IonIcon, IonInput, ReactiveFormsModule, TitleFrameComponent, TranslatePipe],
})
export class InvitationPage {
  private readonly joining = inject(Joining);
  private readonly logger = inject(LoggerService);
  private readonly navigation = inject(Navigation);
  private readonly scanner = inject(ScanService);
  protected readonly theme = inject(ThemeService);

  protected readonly invForm = new FormGroup({
    pin: requiredText(Validators.minLength(6), Validators.maxLength(6)),
  });
  protected readonly loading = signal(false);
  protected readonly keyboardIsVisible = signal(false);
  protected readonly scanSuccessful = signal(false);

  constructor() {
    inject(DestroyRef).onDestroy(inject(Device).onKeyboard(isVisible => this.keyboardIsVisible.set(isVisible)));
  }

  protected async nextStep(): Promise<void> {
    if (this.invForm.valid) await this.run(() => this.joining.join(this.invForm.getRawValue()));
  }

  protected openBarcodeScan(): Promise<void> {
    return this.run(async () => {
      try {
        const token = await this.scanner.scan();
        this.scanSuccessful.set(token !== undefined);
        if (token === undefined) this.invForm.reset();
        else await this.joining.join({ token });
      } catch (error) {
        await this.logger.handleError(error, true);
      }
    });
  }

  private async run(action: () => Promise<void>): Promise<void> {
    if (this.loading()) return;
    this.loading.set(true);
    try {
      await action();
    } finally {
      this.loading.set(false);
    }
  }

  protected async cancel(): Promise<void> {
    await this.navigation.toRoot('/add-panel');
  }
}
