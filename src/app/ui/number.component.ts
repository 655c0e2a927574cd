import { Component, DestroyRef, ElementRef, booleanAttribute, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonRange } from '@ionic/angular/ion-range';
import { LoggerService } from '#core/logger.service';
import { savedAtOnce, type SavedAtOnce } from './saved-at-once.ts';

/** Milliseconds without a move after which a slider rests. */
const REST = 500;

/**
 * A whole number, saved as `app-switch` does it: a typed one when its field is left, that of a slider when it rests, and both
 * when their view is closed. What lies out of the limits isn't sent: the field says so, and shows the old number as a hint.
 */
@Component({
  selector: 'app-number',
  template: `
    @if (slider()) {
      <ion-range labelPlacement="stacked" [min]="min()" [max]="max()" [attr.aria-label]="label()" (ionInput)="slide($event.detail.value)">
        <div slot="label">
          <span>{{ label() }}</span> <b>{{ text() || '?' }}{{ unit() }}</b>
        </div>
        <span slot="start">{{ min() }}{{ unit() }}</span>
        <span slot="end">{{ max() }}{{ unit() }}</span>
      </ion-range>
    } @else {
      <ion-input
        type="number"
        inputmode="numeric"
        [label]="label()"
        [min]="min()"
        [max]="max()"
        [placeholder]="'' + (value() ?? '')"
        (ionInput)="type($event.detail.value)"
        (ionChange)="leave()"
        (ionBlur)="leave()"
      />
      @if (isRefused()) {
        <p class="is-armed" role="alert">{{ limits() }}</p>
      }
    }
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
    }
  `,
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonInput, IonRange],
})
export class NumberComponent {
  private readonly field = viewChild(IonInput, { read: ElementRef<HTMLIonInputElement> });
  private readonly range = viewChild(IonRange, { read: ElementRef<HTMLIonRangeElement> });

  readonly label = input.required<string>();
  readonly value = input.required<number | null | undefined>();
  /** Rejects with a failure that the user doesn't know of yet. */
  readonly command = input.required<(wanted: number) => Promise<unknown>>();
  readonly min = input.required<number>();
  readonly max = input.required<number>();
  /** Tells the limits, where a number is typed. */
  readonly outside = input<string>();
  readonly slider = input(false, { transform: booleanAttribute });
  /** Stands behind the numbers of a slider. */
  readonly unit = input('');

  /** Typed or slid, and not sent yet. */
  private readonly draft = signal<string | undefined>(undefined);
  private resting?: ReturnType<typeof setTimeout>;
  protected readonly isRefused = signal(false);
  protected readonly saved: SavedAtOnce<number | null | undefined> = savedAtOnce(
    this.value,
    wanted => this.command()(wanted!),
    () => this.draw(),
  );
  protected readonly text = computed(() => this.draft() ?? (this.isRefused() ? '' : `${this.saved.shown() ?? ''}`));
  protected readonly limits = computed(() => this.outside() ?? `${this.min()} – ${this.max()}`);

  constructor() {
    const logger = inject(LoggerService);
    inject(DestroyRef).onDestroy(() => {
      this.leave();
      if (this.isRefused()) logger.showToast(this.limits(), 2500);
    });
  }

  protected type(text: string | null | undefined): void {
    this.isRefused.set(false);
    this.draft.set(text ?? '');
  }

  /** Ionic also tells of what was set by us. */
  protected slide(position: unknown): void {
    if (String(position) === this.text()) return;
    this.draft.set(String(position));
    clearTimeout(this.resting);
    this.resting = setTimeout(() => this.leave(), REST);
  }

  protected leave(): void {
    const draft = this.draft();
    if (draft === undefined) return;
    clearTimeout(this.resting);
    this.draft.set(undefined);
    const wanted = Number(draft);
    this.isRefused.set(!draft || !Number.isInteger(wanted) || wanted < this.min() || wanted > this.max());
    if (!this.isRefused() && wanted !== this.saved.shown()) void this.saved.change(wanted);
  }

  private draw(): void {
    const text = this.text();
    const [field, range] = [this.field()?.nativeElement, this.range()?.nativeElement];
    if (field) {
      field.value = text;
      // What is no number at all, like "1e", has no value for Ionic either, and would stay.
      const native = field.querySelector('input');
      if (native?.validity.badInput && this.draft() === undefined) native.value = '';
    }
    if (range && text) range.value = Number(text);
  }
}
