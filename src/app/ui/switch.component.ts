import { Component, ElementRef, afterRenderEffect, booleanAttribute, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { Freshness } from '#core/freshness';
import { LoggerService } from '#core/logger.service';
import { TranslatePipe } from '#core/translate.pipe';

/**
 * Switches something that lies behind a cloud. The change is shown at once; when the command has ended, the switch shows `on`
 * again. So a command that worked also changes what `on` is bound to, and one that failed needs nothing.
 */
@Component({
  selector: 'app-switch',
  template: `
    <ion-toggle
      justify="space-between"
      [disabled]="disabled()"
      [attr.aria-label]="label() || null"
      [attr.aria-busy]="wanted() !== undefined"
      (ionChange)="change($event.detail.checked)"
    >
      <ng-content />
    </ion-toggle>
  `,
  styles: `
    :host,
    ion-toggle {
      display: block;
      width: 100%;
    }
  `,
  imports: [IonToggle],
})
export class SwitchComponent {
  private readonly logger = inject(LoggerService);
  private readonly tp = inject(TranslatePipe);
  private readonly toggle = viewChild.required(IonToggle, { read: ElementRef<HTMLIonToggleElement> });

  readonly on = input.required<boolean>();
  /** Rejects with a failure that the user doesn't know of yet: the switch tells it. */
  readonly command = input.required<(on: boolean) => Promise<unknown>>();
  /** For screen readers, where what stands inside doesn't say it. */
  readonly label = input('');
  readonly disabled = input(false, { transform: booleanAttribute });

  protected readonly wanted = signal<boolean | undefined>(undefined);
  private readonly shown = computed(() => this.wanted() ?? this.on());
  /** The toggle moves by itself: after each touch it is set, even when our value is the same as before. */
  private readonly touches = signal(0);

  constructor() {
    inject(Freshness).waitFor(() => this.wanted() !== undefined);
    afterRenderEffect({
      write: () => {
        this.touches();
        this.toggle().nativeElement.checked = this.shown();
      },
    });
  }

  protected async change(isOn: boolean): Promise<void> {
    this.touches.update(count => count + 1);
    if (this.wanted() !== undefined) return;
    this.wanted.set(isOn);
    try {
      await this.command()(isOn);
    } catch (error) {
      void this.logger.handleError(error);
      this.logger.showToast(this.tp.transform('SOMETHING_WRONG'), 2000);
    } finally {
      this.wanted.set(undefined);
      this.touches.update(count => count + 1);
    }
  }
}
