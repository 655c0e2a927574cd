import { Injectable, inject } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';

const FIELDS = 'ion-input, ion-textarea';

/**
 * Says why a field can't be saved, where its page has no words for that: that it is empty, and the field's own hint, which Ionic
 * hides as soon as something is wrong.
 */
@Injectable({ providedIn: 'root' })
export class FieldHints {
  private readonly tp = inject(TranslatePipe);
  /** Fields whose error text was set here, not by their page. */
  private readonly own = new WeakSet<Element>();

  start(): void {
    // Screen readers don't read the star beside the name of a required field.
    document.addEventListener('focusin', ({ target }) => {
      const field = (target as HTMLElement).closest(FIELDS);
      if (field?.closest('.required')) (target as HTMLElement).ariaRequired = 'true';
    });
    // With a timer, because the form knows only after the event what is wrong.
    for (const event of ['focusout', 'input', 'submit'])
      document.addEventListener(event, ({ target }) => void setTimeout(() => this.explain(target as HTMLElement)), { capture: true });
  }

  private explain(target: HTMLElement): void {
    const field = target.closest<HTMLIonInputElement>(FIELDS);
    for (const each of field ? [field] : target.querySelectorAll<HTMLIonInputElement>(FIELDS)) {
      if (!each.matches('.ng-invalid.ng-touched') || (each.errorText && !this.own.has(each))) continue;
      this.own.add(each);
      const missing = !String(each.value ?? '').trim() && this.tp.transform('FIELD_REQUIRED');
      each.errorText = [missing, each.helperText].filter(Boolean).join(' ') || undefined;
    }
  }
}
