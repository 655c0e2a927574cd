import { Component, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { IonFooter } from '@ionic/angular/ion-footer';
import { ownModal } from '#core/modals';
import { TranslatePipe } from '#core/translate.pipe';
import { ModalFrameComponent } from './modal-frame.component.ts';

/** Any day: only its times are shown. */
const DAY = '2000-01-01T';

/** Hours and minutes to roll. Answers with a time like "07:30". */
@Component({
  selector: 'app-time-picker',
  template: `
    <app-modal-frame [heading]="heading()">
      <ion-datetime
        presentation="time"
        hourCycle="h23"
        [value]="day + value()"
        [min]="day + earliest()"
        [max]="day + latest()"
        [attr.aria-label]="heading()"
        (ionChange)="roll($event.detail.value)"
      />
      <ion-footer class="ion-no-border">
        <div class="page-foot">
          <ion-button class="beside" fill="outline" (click)="own.close()">{{ 'CANCEL' | tp }}</ion-button>
          <ion-button (click)="own.close(chosen())">{{ 'OK' | tp }}</ion-button>
        </div>
      </ion-footer>
    </app-modal-frame>
  `,
  styles: `
    ion-datetime {
      --background: transparent;
      margin: 16px auto;
    }
  `,
  imports: [IonButton, IonDatetime, IonFooter, ModalFrameComponent, TranslatePipe],
})
export class TimePickerPage {
  readonly own = ownModal<string>();

  readonly heading = input.required<string>();
  readonly value = input.required<string>();
  readonly earliest = input('00:00');
  readonly latest = input('23:59');

  protected readonly day = DAY;
  protected readonly chosen = linkedSignal(() => this.value());

  protected roll(value: string | string[] | null | undefined): void {
    if (typeof value === 'string') this.chosen.set(value.slice(DAY.length, DAY.length + 5));
  }
}
