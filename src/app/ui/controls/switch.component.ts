import { Component, ElementRef, booleanAttribute, input, viewChild } from '@angular/core';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { savedAtOnce } from './saved-at-once.ts';

/**
 * Switches something that lies behind a cloud. The change is shown at once; when the command has ended, the switch shows
 * `value` again. So a command that worked also changes what `value` is bound to, and one that failed needs nothing.
 */
@Component({
  selector: 'app-switch',
  template: `
    <ion-toggle justify="space-between" [disabled]="disabled()" [attr.aria-label]="label() || null" (ionChange)="change($event.detail.checked)">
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
  host: { '[attr.aria-busy]': 'saved.isSending()' },
  imports: [IonToggle],
})
export class SwitchComponent {
  private readonly toggle = viewChild.required(IonToggle, { read: ElementRef<HTMLIonToggleElement> });

  readonly value = input.required<boolean>();
  /** Rejects with a failure that the user doesn't know of yet: the switch tells it. */
  readonly command = input.required<(isOn: boolean) => Promise<unknown>>();
  /** For screen readers, where what stands inside doesn't say it. */
  readonly label = input('');
  readonly disabled = input(false, { transform: booleanAttribute });

  protected readonly saved = savedAtOnce(
    this.value,
    isOn => this.command()(isOn),
    isOn => (this.toggle().nativeElement.checked = isOn),
  );

  /** A second tap in a hurry counts as the same one. */
  protected change(isOn: boolean): void {
    void this.saved.change(this.saved.isSending() ? this.saved.shown() : isOn);
  }
}
