import { Component, ElementRef, input, viewChild } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '#core/translate.pipe';
import { savedAtOnce } from './saved-at-once.ts';

export interface Choice<T> {
  readonly value: T;
  readonly text: string;
}

/** One of several, saved with the tap on it, as `app-switch` does it. A value that isn't among the choices shows none. */
@Component({
  selector: 'app-choice',
  template: `
    <ion-select interface="action-sheet" [interfaceOptions]="{ header: label() }" [cancelText]="'CANCEL' | tp" (ionChange)="saved.change($event.detail.value)">
      <div slot="label">{{ label() }}</div>
      @for (choice of choices(); track choice.value) {
        <ion-select-option [value]="choice.value"
          ><span>{{ choice.text }}</span></ion-select-option
        >
      }
    </ion-select>
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
    }
  `,
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonSelect, IonSelectOption, TranslatePipe],
})
export class ChoiceComponent<T> {
  private readonly select = viewChild.required(IonSelect, { read: ElementRef<HTMLIonSelectElement> });

  readonly label = input.required<string>();
  readonly choices = input.required<readonly Choice<T>[]>();
  readonly value = input.required<T | null | undefined>();
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(chosen: T) => Promise<unknown>>();

  protected readonly saved = savedAtOnce<T | null | undefined>(
    this.value,
    chosen => this.command()(chosen as T),
    chosen => (this.select().nativeElement.value = chosen),
  );
}
