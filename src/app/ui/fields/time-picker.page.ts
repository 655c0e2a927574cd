import { Component, computed, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonPicker } from '@ionic/angular/ion-picker';
import { IonPickerColumn } from '@ionic/angular/ion-picker-column';
import { IonPickerColumnOption } from '@ionic/angular/ion-picker-column-option';
import { ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';

/** Any day: only its times are shown. */
const DAY = '2000-01-01T';

const numbers = (count: number) => Array.from({ length: count }, (_, number) => String(number).padStart(2, '0'));
const COLUMNS = [24, 60, 60].map(numbers);

/** Hours and minutes to roll, or also seconds: answers with a time like the given one, "07:30" or "07:30:00". */
@Component({
  selector: 'app-time-picker',
  template: `
    <app-modal-frame [heading]="heading()">
      @if (parts(); as parts) {
        <ion-picker>
          @for (column of COLUMNS; track $index) {
            <ion-picker-column [value]="parts[$index]" (ionChange)="rollPart($index, $event.detail.value)">
              @for (number of column; track number) {
                <ion-picker-column-option [value]="number">{{ number }}</ion-picker-column-option>
              }
            </ion-picker-column>
          }
        </ion-picker>
      } @else {
        <ion-datetime
          presentation="time"
          hourCycle="h23"
          [value]="day + value()"
          [min]="day + earliest()"
          [max]="day + latest()"
          [attr.aria-label]="heading()"
          (ionChange)="roll($event.detail.value)"
        />
      }
      <ion-footer class="ion-no-border">
        <div class="page-foot">
          <ion-button class="beside" fill="outline" (click)="own.close()">{{ 'CANCEL' | tp }}</ion-button>
          <ion-button (click)="own.close(chosen())">{{ 'OK' | tp }}</ion-button>
        </div>
      </ion-footer>
    </app-modal-frame>
  `,
  styles: `
    ion-picker {
      margin: 24px auto;
    }
    ion-datetime {
      --background: transparent;
      margin: 16px auto;
    }
  `,
  imports: [IonButton, IonDatetime, IonFooter, IonPicker, IonPickerColumn, IonPickerColumnOption, ModalFrameComponent, TranslatePipe],
})
export class TimePickerPage {
  readonly own = ownModal<string>();

  readonly heading = input.required<string>();
  readonly value = input.required<string>();
  readonly earliest = input('00:00');
  readonly latest = input('23:59');

  protected readonly day = DAY;
  protected readonly chosen = linkedSignal(() => this.value());

  protected readonly COLUMNS = COLUMNS;
  /** Hours, minutes and seconds; undefined for a time without seconds. */
  protected readonly parts = computed(() => {
    const parts = this.value().split(':');
    return parts.length > 2 ? parts : undefined;
  });

  protected rollPart(index: number, value: unknown): void {
    this.chosen.update(time => time.split(':').with(index, String(value)).join(':'));
  }

  protected roll(value: string | string[] | null | undefined): void {
    if (typeof value === 'string') this.chosen.set(value.slice(DAY.length, DAY.length + 5));
  }
}
