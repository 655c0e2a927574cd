import { Component, ElementRef, computed, input, viewChild } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { savedAtOnce } from './saved-at-once.ts';

export interface Choice<T> {
  readonly value: T;
  readonly text: string;
}

type Item<V> = V extends readonly (infer T)[] ? T : V;

/**
 * One of several, saved with the tap on it, as `app-switch` does it. With a list as its value any number of them, also none, saved
 * when their window is closed with "OK". A value that isn't among the choices shows none.
 */
@Component({
  selector: 'app-choice',
  template: `
    <ion-select
      [interface]="isList() ? 'alert' : 'action-sheet'"
      [multiple]="isList()"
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
export class ChoiceComponent<V> {
  private readonly select = viewChild.required(IonSelect, { read: ElementRef<HTMLIonSelectElement> });

  readonly label = input.required<string>();
  readonly choices = input.required<readonly Choice<Item<V>>[]>();
  readonly value = input.required<V>();
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(chosen: V) => Promise<unknown>>();

  protected readonly isList = computed(() => Array.isArray(this.value()));
  protected readonly saved = savedAtOnce<V>(
    this.value,
    chosen => this.command()(chosen),
    chosen => (this.select().nativeElement.value = chosen),
  );
}
