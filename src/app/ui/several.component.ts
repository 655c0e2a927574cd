import { Component, ElementRef, input, viewChild } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '#core/translate.pipe';
import type { Choice } from './choice.component.ts';
import { savedAtOnce } from './saved-at-once.ts';

/** Any number of the choices, also none: as `app-choice`, but saved when the list of them is closed with "OK". */
@Component({
  selector: 'app-several',
  template: `
    <ion-select
      interface="alert"
      [multiple]="true"
      [interfaceOptions]="{ header: label() }"
      [okText]="'OK' | tp"
      [cancelText]="'CANCEL' | tp"
      (ionChange)="saved.change($event.detail.value)"
    >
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
export class SeveralComponent {
  private readonly select = viewChild.required(IonSelect, { read: ElementRef<HTMLIonSelectElement> });

  readonly label = input.required<string>();
  readonly choices = input.required<readonly Choice<string>[]>();
  readonly value = input.required<readonly string[]>();
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(chosen: readonly string[]) => Promise<unknown>>();

  protected readonly saved = savedAtOnce<readonly string[]>(
    this.value,
    chosen => this.command()(chosen),
    chosen => (this.select().nativeElement.value = [...chosen]),
  );
}
