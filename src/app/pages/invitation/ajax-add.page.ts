import { Component, DestroyRef, computed, inject, input, signal, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { isUnknownHub } from '#core/accounts/vendor-tokens';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { oneAtATime } from '#core/changing/one-at-a-time';
import type { AccountRecord, SystemRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { reasonOf } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { SdkService } from '#sdk/sdk.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { NameFieldDirective } from '#ui/fields/name-field.directive';
import { requiredText } from '#ui/fields/required-text';
import { ScanService } from '#ui/fields/scan.service';
import { SerialFieldDirective } from '#ui/fields/serial-field.directive';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { HubOwner } from './hub-owner.ts';

/** `HUB`: it is in the user's account. `NO_HUB`: the user is its owner, and has to register it first. `CLOSED`: the user wasn't let in. */
type State = 'CHECKING' | 'HUB' | 'NO_HUB' | 'CLOSED';

const filled = () => requiredText(Validators.pattern(/\S/));

/** Brings a hub into the user's account at the hub's cloud, and answers with the name that the user gives it. */
@Component({
  selector: 'app-ajax-add',
  templateUrl: './ajax-add.page.html',
  styleUrl: '../../ui/frames/form-modal.css',
  imports: [
    BusyButtonComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonInput,
    IonSpinner,
    LoadFailedComponent,
    ModalFrameComponent,
    NameFieldDirective,
    ReactiveFormsModule,
    SerialFieldDirective,
    TranslatePipe,
  ],
})
export class AjaxAddPage implements OnInit {
  readonly own = ownModal<string>();
  private readonly destroyRef = inject(DestroyRef);
  private readonly hubOwner = inject(HubOwner);
  private readonly logger = inject(LoggerService);
  private readonly scanner = inject(ScanService);
  private readonly sdk = inject(SdkService);
  private readonly tp = inject(TranslatePipe);

  readonly panel = input.required<SystemRecord>();
  /** The user's token at the hub's cloud; `uid` is their id there. */
  readonly token = input.required<string>();
  readonly uid = input.required<string>();
  readonly user = input.required<AccountRecord>();
  protected readonly hubId = computed(() => this.panel().serialNumber);

  protected readonly state = signal<State>('CHECKING');
  /** Why it is "CLOSED". */
  protected readonly reason = signal<TextKey>('SOMETHING_WRONG');
  protected readonly work = this.own.finishes(oneAtATime<'add'>());
  private readonly carryOut = carryOutOnce();
  protected readonly addForm = new FormGroup({ name: filled(), key: filled() });

  ngOnInit(): void {
    void this.checkHub();
  }

  protected async checkHub(): Promise<void> {
    this.state.set('CHECKING');
    try {
      this.state.set((await this.hasHub()) ? 'HUB' : 'CLOSED');
    } catch (error) {
      if (isUnknownHub(error)) return this.enterHub();
      await this.logger.handleAjaxError(error);
      await this.cancel();
    }
  }

  private async hasHub(): Promise<boolean> {
    const hub = (await this.sdk.getHubInfo({ token: this.token(), body: { userId: this.uid(), hubId: this.hubId() } })) as { id?: string } | undefined;
    return hub?.id?.toUpperCase() === this.hubId().toUpperCase();
  }

  private async enterHub(): Promise<void> {
    const { email } = this.user();
    this.reason.set('SOMETHING_WRONG');
    if (this.panel().cUserEmail === email) return this.state.set('NO_HUB');
    try {
      const answer = await this.hubOwner.letIn(email, this.panel());
      this.state.set(answer === 'in' ? 'HUB' : 'CLOSED');
      if (answer === 'uninvited') this.logger.showToast(this.tp.transform('USER_NOT_BELONG') + this.hubId(), 3000);
    } catch (error) {
      // What was refused is the owner's account: it says nothing about the user's password or session.
      void this.logger.handleError(error);
      this.reason.set(reasonOf(error) ?? 'FAILED_CONNECT');
      this.state.set('CLOSED');
    }
  }

  /** Registers the hub with its key, unless it is there already. */
  protected async addHub(): Promise<void> {
    const { name, key } = this.addForm.getRawValue();
    if (this.state() === 'HUB') return this.own.close(name);
    const hubQrCode = key.replaceAll('-', '');
    if (!hubQrCode.toUpperCase().includes(this.hubId())) return this.logger.say('REG_KEY_WRONG', 3000);
    await this.work.run('add', async () => {
      try {
        await this.carryOut(
          () => this.sdk.createHub({ token: this.token(), body: { hubQrCode, userId: this.uid(), hubName: name } }),
          () => this.hasHub(),
        );
        await this.own.close(name);
      } catch (error) {
        await this.logger.handleAjaxError(error);
      }
    });
  }

  protected async scanQR(): Promise<void> {
    try {
      const key = await this.scanner.scan();
      if (key !== undefined) this.addForm.patchValue({ key });
    } catch (error) {
      void this.logger.handleError(error);
      this.logger.say('SCANNED_WRONG', 1500);
    }
  }

  protected showInfo(): void {
    this.logger.say('HUB_REGKEY_INFO', 6000);
  }

  /** The window may have been closed meanwhile, and another one be open. */
  protected async cancel(): Promise<void> {
    if (!this.destroyRef.destroyed) await this.own.close();
  }
}
