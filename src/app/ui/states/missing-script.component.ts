import { Component, ElementRef, effect, inject, signal, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { MissingScripts } from '#platform/missing-scripts';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';

/** Tells that a part of the app didn't load, and loads it anew at the same place. Needs no further script itself. */
@Component({
  selector: 'app-missing-script',
  template: `
    <dialog #dialog (cancel)="hasPage() || $event.preventDefault()" (close)="scripts.wanted.set(undefined)">
      @if (scripts.wanted()) {
        <p>{{ 'PART_NOT_LOADED' | tp }}</p>
        <div>
          @if (hasPage()) {
            <ion-button fill="clear" (click)="dialog.close()">{{ 'CANCEL' | tp }}</ion-button>
          }
          <app-busy-button [busy]="isLoading()" (click)="load()">{{ 'RETRY' | tp }}</app-busy-button>
        </div>
      }
    </dialog>
  `,
  styles: `
    dialog {
      box-sizing: border-box;
      width: min(92vw, 340px);
      padding: 20px 16px 12px;
      border: 0;
      border-radius: var(--app-radius);
      background: var(--ion-card-background);
      color: var(--ion-text-color);
      box-shadow: var(--app-shadow-high);
      line-height: 1.45;
    }
    dialog::backdrop {
      background: rgb(0 0 0 / 50%);
    }
    p {
      margin: 0 0 20px;
    }
    div {
      display: flex;
      flex-wrap: wrap;
      justify-content: end;
      gap: 8px;
    }
  `,
  imports: [BusyButtonComponent, IonButton, TranslatePipe],
})
export class MissingScriptComponent {
  private readonly router = inject(Router);
  protected readonly scripts = inject(MissingScripts);
  private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');

  /** Whether a page stands below the question: without one, "Cancel" would lead nowhere. */
  protected readonly hasPage = signal(false);
  protected readonly isLoading = signal(false);

  constructor() {
    effect(() => {
      if (!this.scripts.wanted()) return;
      this.hasPage.set(this.router.navigated);
      this.dialog().nativeElement.showModal();
    });
  }

  /** Only when there is a connection: otherwise the browser's own error would take the app's place. */
  protected async load(): Promise<void> {
    this.isLoading.set(true);
    const isThere = await fetch(document.baseURI, { cache: 'no-store' }).then(
      ({ ok }) => ok,
      () => false,
    );
    if (!isThere) return this.isLoading.set(false);
    history.replaceState(null, '', this.scripts.wanted());
    location.reload();
  }
}
