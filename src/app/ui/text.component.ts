import { Component, DestroyRef, ElementRef, booleanAttribute, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { LoggerService } from '#core/logger.service';
import { savedAtOnce } from './saved-at-once.ts';

/**
 * A text, saved as `app-number` saves what is typed: when its field is left, and when its view is closed. An emptied field takes
 * its old text back. The same text typed again is saved again: what follows from it may have failed. A `code` is never shown: its
 * field is empty again as soon as it was saved.
 */
@Component({
  selector: 'app-text',
  template: `
    <ion-input
      autocomplete="off"
      [autocapitalize]="code() ? 'off' : 'sentences'"
      [type]="code() ? 'password' : 'text'"
      [inputmode]="code() ? 'numeric' : 'text'"
      [clearOnEdit]="false"
      [label]="label()"
      [placeholder]="code() ? '****' : value()"
      (ionInput)="type($event.detail.value)"
      (ionChange)="leave()"
      (ionBlur)="leave()"
    />
    @if (isRefused()) {
      <p class="is-armed" role="alert">{{ outside() }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
    }
  `,
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonInput],
})
export class TextComponent {
  private readonly field = viewChild.required(IonInput, { read: ElementRef<HTMLIonInputElement> });

  readonly label = input.required<string>();
  readonly value = input('');
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(wanted: string) => Promise<unknown>>();
  /** How many characters it may have. */
  readonly longest = input(Infinity);
  /** Tells that. */
  readonly outside = input('');
  readonly code = input(false, { transform: booleanAttribute });

  private readonly draft = signal<string | undefined>(undefined);
  protected readonly isRefused = signal(false);
  protected readonly saved = savedAtOnce<string>(
    computed(() => (this.code() ? '' : this.value())),
    wanted => this.command()(wanted),
    shown => (this.field().nativeElement.value = this.draft() ?? (this.isRefused() ? '' : shown)),
  );

  constructor() {
    const logger = inject(LoggerService);
    inject(DestroyRef).onDestroy(() => {
      this.leave();
      if (this.isRefused()) logger.showToast(this.outside(), 2500);
    });
  }

  protected type(text: string | null | undefined): void {
    this.isRefused.set(false);
    this.draft.set(text ?? '');
  }

  protected leave(): void {
    const wanted = this.draft();
    if (wanted === undefined) return;
    this.draft.set(undefined);
    this.isRefused.set(wanted.length > this.longest());
    if (wanted && !this.isRefused()) void this.saved.change(wanted);
  }
}
