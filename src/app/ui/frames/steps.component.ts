import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  TemplateRef,
  afterRenderEffect,
  booleanAttribute,
  contentChildren,
  inject,
  input,
  linkedSignal,
  model,
  output,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** One of `app-steps`. What stands inside shows while it is open, and keeps what was typed there. */
@Component({ selector: 'app-step', template: '<ng-template><ng-content /></ng-template>' })
export class StepComponent {
  readonly heading = input.required<string>();
  /** What was chosen or reached in it; stays in view. */
  readonly chosen = input('');
  readonly body = viewChild.required(TemplateRef);
}

/**
 * Leads through what takes several steps. The page has the buttons that go on and does the work; a step that people have left
 * can be opened again by its heading.
 */
@Component({
  selector: 'app-steps',
  template: `
    <ng-template #head let-step let-isDone="isDone">
      @if (isDone) {
        <ion-icon name="checkmark" [attr.aria-label]="'DONE' | tp" />
      }
      <span
        >{{ step.heading() }}
        @if (step.chosen()) {
          <b>{{ step.chosen() }}</b>
        }
      </span>
    </ng-template>
    <ol class="steps">
      @for (step of steps(); track step) {
        @let number = $index + 1;
        @let isDone = number <= left();
        @if (number === open()) {
          <li aria-current="step" [attr.aria-busy]="busy()">
            <h2 class="step-head" tabindex="-1" [attr.data-step]="number">
              <ng-container [ngTemplateOutlet]="head" [ngTemplateOutletContext]="{ $implicit: step }" />
            </h2>
            <div class="step-body" [inert]="busy()">
              <ng-container [ngTemplateOutlet]="step.body()" />
              @if (!busy() && failure()) {
                <p class="note is-armed" role="alert">
                  <ion-icon name="alert-circle" aria-hidden="true" /><span>{{ failure() }}</span>
                </p>
                <ion-button fill="outline" (click)="retry.emit()">{{ 'RETRY' | tp }}</ion-button>
              }
            </div>
          </li>
        } @else {
          <li>
            @if (anyOrder() || (isDone && !locked())) {
              <button type="button" class="step-head" [attr.data-step]="number" [disabled]="busy()" (click)="open.set(number)">
                <ng-container [ngTemplateOutlet]="head" [ngTemplateOutletContext]="{ $implicit: step, isDone }" />
              </button>
            } @else {
              <div class="step-head" [attr.data-step]="number">
                <ng-container [ngTemplateOutlet]="head" [ngTemplateOutletContext]="{ $implicit: step, isDone }" />
              </div>
            }
          </li>
        }
      }
    </ol>
  `,
  styles: `
    :host {
      display: block;
    }
    h2 {
      margin: 0;
    }
    button {
      width: 100%;
      padding-inline: 0;
      border: 0;
      background: none;
      font: inherit;
      text-align: start;
    }
  `,
  imports: [IonButton, IonIcon, NgTemplateOutlet, TranslatePipe],
})
export class StepsComponent {
  protected readonly steps = contentChildren(StepComponent);

  /** The number of the open step, from 1; one more than there are when all is done. */
  readonly open = model.required<number>();
  /** The headings can't be tapped. */
  readonly locked = input(false, { transform: booleanAttribute });
  /** Each heading opens its step, also one that nobody has been to. */
  readonly anyOrder = input(false, { transform: booleanAttribute });
  /** The work of the open step runs: nothing here can be touched. */
  readonly busy = input(false, { transform: booleanAttribute });
  /** Why that work failed. */
  readonly failure = input<string>();
  readonly retry = output();

  /** The last step that people have left, also by going back. */
  protected readonly left = linkedSignal<number, number>({
    source: this.open,
    computation: (open, before) => Math.max(open - 1, before?.source ?? 0, before?.value ?? 0),
  });

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    let last: number | undefined;
    let wasBusy = false;
    afterRenderEffect({
      write: () => {
        const open = this.open();
        const hasFailed = !this.busy() && !!this.failure();
        // The button that started the work was off meanwhile: the focus is nowhere, and would begin at the top of the page.
        const isLost = hasFailed && document.activeElement === document.body;
        const isNew = isLost || (last !== undefined && last !== open);
        if (isNew) host.querySelector<HTMLElement>('[aria-current] > .step-head')?.focus({ preventScroll: true });
        // On a small phone what has come would stand below the footer.
        if (isNew || (wasBusy && !this.busy())) host.querySelector('[aria-current]')?.scrollIntoView?.({ block: 'nearest' });
        last = open;
        wasBusy = this.busy();
      },
    });
  }
}
