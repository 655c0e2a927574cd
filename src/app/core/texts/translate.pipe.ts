import { Injectable, Pipe, inject, type PipeTransform } from '@angular/core';
import { TranslateService, type TextKey } from './translate.service.ts';

/** Texts by their names: in templates `'ZONES' | tp`, in code `tp.transform('ZONES')`. */
@Pipe({ name: 'tp', pure: false })
@Injectable({ providedIn: 'root' })
export class TranslatePipe implements PipeTransform {
  private readonly texts = inject(TranslateService).translation;

  transform(key: TextKey): string {
    return this.texts()[key] ?? key;
  }

  /** For words that come from a vendor: its text if there is one, else the word in a readable form. Some come in that form already. */
  word(word: string | null | undefined): string {
    if (!word) return '';
    const key = word.replaceAll(' ', '_').toUpperCase();
    return this.texts()[word] ?? (readable(key) === word ? this.texts()[key] : undefined) ?? (/^[A-Z0-9]+(_[A-Z0-9]+)*$/.test(word) ? readable(word) : word);
  }
}

/** SMOKE_DETECTOR: Smoke detector */
export const readable = (word: string): string => {
  const text = word.replaceAll('_', ' ').toLowerCase();
  return text.charAt(0).toUpperCase() + text.slice(1);
};
