import { Injectable, inject } from '@angular/core';
import { TranslatePipe } from '#core/texts/translate.pipe';

const FIELDS = 'ion-input, ion-textarea';

/**
 * A field that can't be saved says why, also where its page gives no words for it: that it is empty, and its hint, which the
 * framework hides just then.
 */
@Injectable({ providedIn: 'root' })
export class FieldHints {
  private readonly tp = inject(TranslatePipe);
  /** Those whose words are ours. */
  private readonly own = new WeakSet<Element>();

  start(): void {
    // The star beside its name is for the eyes.
    document.addEventListener('focusin', ({ target }) => {
      const field = (target as HTMLElement).closest(FIELDS);
      if (field?.closest('.required')) (target as HTMLElement).ariaRequired = 'true';
    });
    // Afterwards, because only then the form knows what is wrong.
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
