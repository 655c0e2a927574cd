import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Navigation } from '#core/screen/navigation';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';

/** The buttons below each form for a new panel: one sends it, the other one leads back to the ways to add a panel. */
@Component({
  selector: 'app-add-panel-buttons',
  template: `
    <app-busy-button type="submit" [busy]="busy()" [disabled]="disabled()">{{ 'ADD_PANEL' | tp }}</app-busy-button>
    <ion-button expand="block" fill="clear" (click)="backButton()">{{ 'CANCEL' | tp }}</ion-button>
  `,
  styles: `
    :host {
      display: grid;
      gap: 4px;
    }
  `,
  imports: [BusyButtonComponent, IonButton, TranslatePipe],
})
export class AddPanelButtonsComponent {
  private readonly navigation = inject(Navigation);

  readonly busy = input.required<boolean>();
  readonly disabled = input.required<boolean>();

  protected async backButton(): Promise<void> {
    await this.navigation.toRoot('/add-panel');
  }
}
