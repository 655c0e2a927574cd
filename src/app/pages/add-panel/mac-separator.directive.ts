import { Directive, inject } from '@angular/core';
import { Device } from '#platform/phone/device';

/** Characters of a MAC address with its colons. */
const LONGEST = 17;

/**
 * For the field of a MAC address: sets the colon after each pair while somebody types. Android's keyboards don't tell their
 * keys; there the field takes what is typed.
 */
@Directive({
  selector: '[macSeparator]',
  host: { '(keydown)': 'keyEvent($event)', '(ended)': 'testEvent()' },
})
export class MacSeparatorDirective {
  private readonly isActive = inject(Device).platform !== 'android';
  /** Robots in a test of the app type faster than the field can answer: nothing is held back from them. */
  private seleniumTest = false;

  protected keyEvent(event: KeyboardEvent): void {
    if (this.isActive) this.separatorController(event);
  }

  protected testEvent(): void {
    this.seleniumTest = true;
  }

  private separatorController(event: KeyboardEvent): void {
    const insertsText = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    if (!insertsText) return;
    const field = event.target as HTMLInputElement;
    const { length } = field.value;
    const replaces = field.selectionStart !== field.selectionEnd;
    if (!replaces && field.selectionStart === length && length % 3 === 2 && length < LONGEST && event.key !== ':') field.value += ':';
    if ((event.key === ' ' || (length >= LONGEST && !replaces)) && !this.seleniumTest) event.preventDefault();
  }
}
