import { Injectable, inject, signal } from '@angular/core';
import { Device } from '#platform/phone/device';
import { Store } from '#platform/store';
import type { Language } from '#core/records/stored-values';
import type en from '../../../assets/i18n/en.json';
import phoneLanguages from './phone-languages.json';

/** Every text that a page shows by its name. */
export type TextKey = keyof typeof en | ProductName;
/** The same in every language: shown as it is. */
type ProductName = 'Z-Wave' | 'NEXA';

export const LANGUAGES: readonly Language[] = ['en', 'hu', 'no', 'se'];

/** The app's languages, by the codes that phones have for them. The page's head uses them, too. */
const VARIANTS = phoneLanguages as Record<string, Language>;

/** The texts of the chosen language. What shows them follows a change at once. */
@Injectable({ providedIn: 'root' })
export class TranslateService {
  private readonly store = inject(Store);
  private readonly device = inject(Device);

  readonly translation = signal<Partial<Record<string, string>>>({});
  readonly selectedLanguage = signal<Language | ''>('');
  private turn = 0;

  /** Without an argument: the stored language, else the phone's, else English. Returns the one that was loaded. */
  async use(lang?: Language): Promise<Language | ''> {
    const turn = ++this.turn;
    const wanted = lang ?? (await this.store.get('lang').catch(() => null)) ?? this.getDeviceLanguage() ?? 'en';
    try {
      await this.fetchTranslation(wanted, turn);
    } catch {
      if (wanted !== 'en') await this.fetchTranslation('en', turn).catch(() => undefined);
    }
    const loaded = this.selectedLanguage();
    if (loaded) await this.store.set('lang', loaded).catch(() => undefined);
    return loaded;
  }

  get(): Language | '' {
    return this.selectedLanguage();
  }

  /** Undefined for a language that the app doesn't speak. */
  getDeviceLanguage(): Language | undefined {
    const [code = ''] = (this.device.languages[0] ?? '').split(/[-_]/);
    return VARIANTS[code.toLowerCase()];
  }

  private async fetchTranslation(lang: Language, turn: number): Promise<void> {
    const reply = await fetch(`assets/i18n/${lang}.json`);
    if (!reply.ok) throw new Error(`No texts for ${lang}`);
    const texts = (await reply.json()) as Record<string, string>;
    if (turn !== this.turn) return; // another language was chosen meanwhile
    this.translation.set(texts);
    this.selectedLanguage.set(lang);
    document.documentElement.lang = { en: 'en', hu: 'hu', no: 'nb', se: 'sv' }[lang];
  }
}
