import { Component, computed, inject, input, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { carryOutOnce } from '#core/carry-out-once';
import { mentions } from '#core/failure-text';
import { LoggerService } from '#core/logger.service';
import { ownModal } from '#core/modals';
import { requiredText } from '#core/required-text';
import type { OpenPanel } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { ModalFrameComponent } from '#ui/modal-frame.component';
import { DevicePictureComponent } from '#ui/device-picture.component';

/** A zone of a Crow panel, or a device of a PowerManage panel. */
export interface Edited {
  panel: OpenPanel;
  name: string;
  /** Address of its picture. */
  picture: string;
  supervision_alarm?: boolean | null | undefined;
  battery?: number | null | undefined;
  /** As the panel knows it now. */
  currentName(): Promise<string | null | undefined>;
  /** Crow panels want the code of one of their users. */
  rename(name: string, personalCode: string): Promise<void>;
}

/** Renames a zone or a device. It answers "CHANGED" when that was done. */
@Component({
  selector: 'app-zone-edit',
  templateUrl: './zone-edit.page.html',
  styleUrl: './zone-edit.page.css',
  imports: [ModalFrameComponent, DevicePictureComponent, IonIcon, IonInput, ReactiveFormsModule, TranslatePipe],
})
export class ZoneEditPage implements OnInit {
  readonly own = ownModal<'CHANGED'>();
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);

  readonly zone = input.required<Edited>();

  protected readonly form = new FormGroup({ zoneName: requiredText(), personalCode: requiredText() });
  private readonly carryOut = carryOutOnce();

  protected readonly isCrow = computed(() => this.zone().panel.type === 'crow');
  protected readonly hasLostContact = computed(() => this.zone().supervision_alarm === true && this.zone().battery === 0);

  ngOnInit(): void {
    this.form.controls.zoneName.setValue(this.zone().name);
    if (!this.isCrow()) this.form.controls.personalCode.disable();
  }

  protected readonly confirm = async (): Promise<void> => {
    try {
      await this.save();
    } catch (error) {
      return this.fail(error);
    }
    this.logger.showToast(this.tp.transform('NAME_CHANGED'), 2000);
    await this.own.close('CHANGED');
  };

  private async save(): Promise<void> {
    const zone = this.zone();
    const { zoneName, personalCode } = this.form.getRawValue();
    // Who left the name as it was doesn't take back another one that it has got meanwhile.
    const name = (zoneName === zone.name && (await zone.currentName())) || zoneName;
    await this.carryOut(
      () => zone.rename(name, personalCode),
      async () => (await zone.currentName()) === name,
    );
  }

  /** What was typed stays. */
  private async fail(error: unknown): Promise<void> {
    if (await this.logger.handlePanelError(this.zone().panel, error)) return;
    if (!this.isCrow()) this.logger.showToast(this.tp.transform('SOMETHING_WRONG'));
    else this.logger.showToast(this.tp.transform(mentions(error, 'Wrong credentials provided to CP') ? 'WRONG_USER_CODE' : 'ERRORMESSAGE'), 2000);
  }
}
