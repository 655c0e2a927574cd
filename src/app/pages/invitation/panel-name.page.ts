import { Component } from '@angular/core';
import { FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ownModal } from '#core/modals';
import { requiredText } from '#core/required-text';
import { TranslatePipe } from '#core/translate.pipe';
import { BusyButtonComponent } from '#ui/busy-button.component';

/** Asks under which name the user wants to see a panel, and answers with it. */
@Component({
  selector: 'app-panel-name',
  templateUrl: './panel-name.page.html',
  styleUrl: '../../ui/form-modal.css',
  imports: [BusyButtonComponent, IonButton, IonContent, IonFooter, IonHeader, IonIcon, IonInput, IonTitle, IonToolbar, ReactiveFormsModule, TranslatePipe],
})
export class PanelNamePage {
  readonly own = ownModal<string>();

  protected readonly form = new FormGroup({
    panelName: requiredText(Validators.pattern(/\S/)),
  });

  protected async addName(): Promise<void> {
    if (this.form.valid) await this.own.close(this.form.getRawValue().panelName);
  }

  protected async cancel(): Promise<void> {
    await this.own.close();
  }
}
