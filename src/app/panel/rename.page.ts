import { Component, inject, input, type OnInit } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { whileThere } from '#core/changing/while-there';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { mentions } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { CodeFieldDirective } from '#ui/fields/code-field.directive';
import { NameFieldDirective } from '#ui/fields/name-field.directive';
import { requiredText } from '#ui/fields/required-text';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';

/** Something of the open panel that gets another name: the panel itself, a zone, an output, a keypad, a device. */
export interface Renamed {
  heading: TextKey;
  /** The label of the field for the name. */
  label: TextKey;
  name: string;
  /** Address of its picture. */
  picture?: string;
  /** Crow panels want the code of one of their users. */
  needsCode?: boolean;
  /** Where the app can check the code before it is sent. */
  isRightCode?(personalCode: string): Promise<boolean>;
  /** Reads the name that the vendor has now. Missing where `rename` itself finds out what became of a lost answer. */
  currentName?(): Promise<string | null | undefined>;
  /** Whether it still exists, where others may delete it meanwhile. */
  isThere?(): Promise<boolean>;
  rename(name: string, personalCode: string): Promise<void>;
  /** Tells that it was done. */
  done: TextKey;
  /** Tells that it failed. */
  failed?: TextKey;
  /** The panel doesn't hear the device any more. */
  hasLostContact?: boolean;
}

/** Renames something: a modal with the class "mini-modal". It answers with the new name; with an empty text when it was deleted meanwhile. */
@Component({
  selector: 'app-rename',
  templateUrl: './rename.page.html',
  styleUrl: './rename.page.css',
  imports: [CodeFieldDirective, DevicePictureComponent, IonIcon, IonInput, ModalFrameComponent, NameFieldDirective, ReactiveFormsModule, TranslatePipe],
})
export class RenamePage implements OnInit {
  readonly own = ownModal<string>();
  private readonly logger = inject(LoggerService);

  readonly what = input.required<Renamed>();

  protected readonly form = new FormGroup({ name: requiredText(), personalCode: requiredText() });
  private readonly carryOut = carryOutOnce();
  private readonly whileThere = whileThere(
    this.own,
    async () => (await this.what().isThere?.()) ?? true,
    () => '',
  );

  ngOnInit(): void {
    this.form.controls.name.setValue(this.what().name);
    if (!this.what().needsCode) this.form.controls.personalCode.disable();
  }

  protected readonly confirm = async (): Promise<void> => {
    const { personalCode } = this.form.getRawValue();
    try {
      if ((await this.what().isRightCode?.(personalCode)) === false) return this.logger.say('WRONG_USER_CODE', 2000);
      const name = await this.whileThere(() => this.save());
      this.logger.say(this.what().done, 2000);
      await this.own.close(name);
    } catch (error) {
      const isWrongCode = mentions(error, 'Wrong credentials provided to CP');
      this.logger.tell(error, isWrongCode ? 'WRONG_USER_CODE' : (this.what().failed ?? 'ERRORMESSAGE'));
    }
  };

  private async save(): Promise<string> {
    const what = this.what();
    const { name: typed, personalCode } = this.form.getRawValue();
    // Somebody else may have renamed it meanwhile: who left the field as it was keeps that new name.
    const name = (typed === what.name && (await what.currentName?.())) || typed;
    const isDone = async () => (await what.currentName?.()) === name;
    await this.carryOut(() => what.rename(name, personalCode), isDone);
    return name;
  }
}
