import { Component, ElementRef, afterRenderEffect, computed, inject, input, linkedSignal, output, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonChip } from '@ionic/angular/ion-chip';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { actionsOn, happening, statesOf, type RuleDraft } from './draft.ts';
import type { Use } from './element-sources.ts';
import type { AutomationCatalogRecord, Element, Status } from './rule.ts';

const keyOf = ({ id, channelId }: Element) => `${id} ${channelId ?? ''}`;
const byName = ({ name: one }: Element, { name: other }: Element) => (one < other ? -1 : one > other ? 1 : 0);

/** For one entry of the catalogue, people choose here which devices it is about, and in which state. */
@Component({
  selector: 'app-element-choice',
  template: `
    @if (hasBoxes()) {
      <div class="boxes">
        @for (element of elements(); track keyOf(element)) {
          <ion-checkbox labelPlacement="end" justify="start" [checked]="isChosen(element)" (ionChange)="$event.stopPropagation(); toggle(element)">{{
            element.name
          }}</ion-checkbox>
        }
      </div>
      @if (chosen().length) {
        <p>
          {{ 'SELECTED' | tp }} {{ tp.word(entry().deviceType).toLowerCase() }}: <b>{{ names() }}</b>
        </p>
      }
    } @else {
      <div class="area-chips" role="group">
        @for (element of elements(); track keyOf(element)) {
          @let isIt = isChosen(element);
          <button type="button" [attr.aria-pressed]="isIt" [disabled]="!isIt && takesOne() && chosen().length > 0" (click)="elementSelected(element)">
            <ion-chip [class.selected]="isIt">{{ element.name }}</ion-chip>
          </button>
        }
      </div>
    }
    @if (use() !== 'action' && chosen().length && !needsNoState()) {
      <div #states class="choices">
        @for (status of entry().statuses; track $index) {
          <ion-button fill="outline" [color]="status.color ?? undefined" (click)="statusSelected(status)">{{ tp.word(status.name) }}</ion-button>
        }
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 16px;
    }
    .boxes,
    .area-chips {
      padding: 0;
    }
    .area-chips {
      justify-content: center;
    }
    .area-chips ion-chip:not(.selected) {
      --background: var(--ion-color-light);
    }
    button:disabled {
      opacity: 0.4;
    }
    p {
      margin: 0;
    }
  `,
  imports: [IonButton, IonCheckbox, IonChip, TranslatePipe],
})
export class ElementChoiceComponent {
  protected readonly tp = inject(TranslatePipe);

  readonly use = input.required<Use>();
  readonly entry = input.required<AutomationCatalogRecord>();
  readonly elements = input.required<readonly Element[]>();
  /** What was chosen is forgotten when the entry is closed. */
  readonly isOpen = input.required<boolean>();
  /** The choice is complete. */
  readonly done = output<RuleDraft>();

  /** In the order in which they were chosen. */
  protected readonly chosen = linkedSignal<boolean, readonly Element[]>({ source: this.isOpen, computation: () => [] });
  protected readonly names = computed(() =>
    this.chosen()
      .map(({ name }) => name)
      .join(', '),
  );
  protected readonly hasBoxes = computed(() => this.use() === 'condition' && !!this.entry().multiplePickable);
  protected readonly takesOne = computed(() => this.use() !== 'action' && !this.hasBoxes());
  /** Only one thing can happen to the device: a tap on the device completes the trigger. */
  protected readonly needsNoState = computed(() => this.use() === 'trigger' && this.entry().statuses?.length === 1);
  protected readonly keyOf = keyOf;

  /** For actions; missing until something is chosen. */
  readonly answer = computed<RuleDraft | undefined>(() =>
    this.use() === 'action' && this.chosen().length ? { actions: actionsOn(this.entry(), [...this.chosen()].sort(byName)) } : undefined,
  );

  private readonly states = viewChild<ElementRef<HTMLElement>>('states');

  constructor() {
    // The states come after all the devices: with sixty of them nobody would see that there is more to choose.
    afterRenderEffect({ write: () => this.states()?.nativeElement.scrollIntoView?.({ block: 'nearest', behavior: 'smooth' }) });
  }

  protected isChosen(element: Element): boolean {
    return this.chosen().some(other => keyOf(other) === keyOf(element));
  }

  protected toggle(element: Element): void {
    const others = this.chosen().filter(other => keyOf(other) !== keyOf(element));
    this.chosen.set(others.length < this.chosen().length ? others : [...others, element]);
  }

  protected elementSelected(element: Element): void {
    this.toggle(element);
    if (this.needsNoState()) this.statusSelected(this.entry().statuses![0]!);
  }

  protected statusSelected(status: Status): void {
    const chosen = this.chosen();
    this.done.emit(this.use() === 'trigger' ? { trigger: happening(this.entry(), status, chosen[0]!) } : { condition: statesOf(this.entry(), status, chosen) });
  }
}
