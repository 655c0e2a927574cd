import { Component, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { StepComponent, StepsComponent } from '#ui/frames/steps.component';

const STEPS = [
  { label: 'DAHUA_OPEN_DMSS_APP', description: 'DAHUA_OPEN_DMSS_APP_DESC' },
  { label: 'DAHUA_SELECT_DEVICE', description: 'DAHUA_SELECT_DEVICE_DESC' },
  { label: 'DAHUA_DELETE_DEVICE', description: 'DAHUA_DELETE_DEVICE_DESC' },
  { label: 'DAHUA_RESET_DEVICE', description: 'DAHUA_RESET_DEVICE_DESC' },
] as const;

/** How people take a camera out of another account. Answers whether they went through all of it. */
@Component({
  selector: 'app-device-unbind',
  template: `
    <app-modal-frame [heading]="'DAHUA_DEVICE_UNBIND' | tp">
      <div class="page-body">
        @if (message()) {
          <p class="note is-warning">
            <ion-icon name="warning" aria-hidden="true" /><span>{{ message() }}</span>
          </p>
        }
        <app-steps anyOrder [(open)]="step">
          @for (step of STEPS; track step.label) {
            <app-step [heading]="step.label | tp"
              ><p>{{ step.description | tp }}</p></app-step
            >
          }
        </app-steps>
      </div>
      <ion-footer class="ion-no-border">
        <div class="page-foot">
          <ion-button (click)="next()">{{ (step() < STEPS.length ? 'DAHUA_NEXT' : 'DONE') | tp }}</ion-button>
        </div>
      </ion-footer>
    </app-modal-frame>
  `,
  imports: [IonButton, IonFooter, IonIcon, ModalFrameComponent, StepComponent, StepsComponent, TranslatePipe],
})
export class DeviceUnbindComponent {
  readonly own = ownModal<{ done: boolean }>();

  /** Why the camera can't be added yet: the platform's words, or a text of the app. */
  readonly message = input('');

  protected readonly STEPS = STEPS;
  protected readonly step = signal(1);

  protected async next(): Promise<void> {
    if (this.step() < STEPS.length) this.step.update(step => step + 1);
    else await this.own.close({ done: true });
  }
}
