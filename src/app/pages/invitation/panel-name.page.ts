import { Component } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { NameFieldDirective } from '#ui/fields/name-field.directive';
import { requiredText } from '#ui/fields/required-text';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';

/** Asks under which name the user wants to see a panel, and answers with it. */
@Component({
  selector: 'app-panel-name',
  templateUrl: './panel-name.page.html',
  imports: [IonIcon, IonInput, ModalFrameComponent, NameFieldDirective, ReactiveFormsModule, TranslatePipe],
})
export class PanelNamePage {
  readonly own = ownModal<string>();

  protected readonly form = new FormGroup({
    panelName: requiredText(Validators.pattern(/\S/)),
  });

  protected readonly addName = (): Promise<void> => this.own.close(this.form.getRawValue().panelName);
}
