import { Component, inject } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { SavedFormDirective } from './saved-form.directive.ts';

/** The "Save" below a frame's form. What stands inside comes before that button. */
@Component({
  selector: 'app-form-footer',
  template: `
    <ion-footer class="ion-no-border">
      <div class="page-foot">
        <ng-content />
        <app-busy-button type="submit" [form]="form.id" [busy]="form.work.running() === 'save'" [disabled]="!!form.work.running()">{{
          form.word() | tp
        }}</app-busy-button>
      </div>
    </ion-footer>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [BusyButtonComponent, IonFooter, TranslatePipe],
})
export class FormFooterComponent {
  protected readonly form = inject(SavedFormDirective);
}
