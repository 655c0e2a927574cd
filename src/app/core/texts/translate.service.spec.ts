import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import type { Language } from '#core/records/stored-values';
import { TranslatePipe } from './translate.pipe.ts';
import { TranslateService, type TextKey } from './translate.service.ts';

interface Start {
  phone: string;
  stored?: Language;
  asked?: Language;
  /** Files that can't be read. */
  missing?: Language[];
}

it.each<[string, start: Start, loaded: string]>([
  ['Swedish', { phone: 'sv-SE' }, 'se'],
  ['Norwegian Bokmål', { phone: 'nb_NO' }, 'no'],
  ['a language that the app does not speak', { phone: 'de-AT' }, 'en'],
  ['no language', { phone: '' }, 'en'],
  ['another language than the stored one', { phone: 'sv-SE', stored: 'hu' }, 'hu'],
  ['neither the chosen nor the stored one', { phone: 'sv-SE', stored: 'hu', asked: 'no' }, 'no'],
  ['a language whose texts are missing', { phone: 'sv-SE', stored: 'no', missing: ['no'] }, 'en'],
  ['any, when no texts can be read at all', { phone: 'hu', missing: ['hu', 'en'] }, ''],
])('chooses the texts on a phone set to %s', async (_, { phone, stored, asked, missing = [] }, loaded) => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(phone ? [phone, 'fr'] : []);
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(phone);
  const fetched = vi.fn(async (path: string) => {
    const [, language] = /^assets\/i18n\/(\w\w)\.json$/.exec(path)!;
    return missing.includes(language as Language) ? new Response('', { status: 404 }) : Response.json({ YES: language, '': '' });
  });
  vi.stubGlobal('fetch', fetched);
  const store = TestBed.inject(Store);
  if (stored) await store.set('lang', stored);
  const texts = TestBed.inject(TranslateService);
  expect(texts.get()).toBe('');

  expect(await texts.use(asked)).toBe(loaded);
  expect(texts.get()).toBe(loaded);
  expect(await store.get('lang')).toBe(loaded || null);
  expect(fetched.mock.calls.length).toBeLessThanOrEqual(2);
  const tp = TestBed.inject(TranslatePipe);
  expect(['YES', '', 'Not a key'].map(key => tp.transform(key as TextKey))).toEqual([loaded || 'YES', '', 'Not a key']);
});

it('speaks the language that was chosen last, whichever comes first', async () => {
  const answers = new Map<string, (reply: Response) => void>();
  vi.stubGlobal('fetch', (path: string) => new Promise<Response>(resolve => answers.set(path.slice(-7, -5), resolve)));
  const texts = TestBed.inject(TranslateService);
  const [first, last] = [texts.use('hu'), texts.use('se')];
  await vi.waitFor(() => expect(answers.size).toBe(2));
  answers.get('se')!(Response.json({ YES: 'se' }));
  await last;
  answers.get('hu')!(Response.json({ YES: 'hu' }));
  await first;
  expect([texts.get(), await TestBed.inject(Store).get('lang')]).toEqual(['se', 'se']);
});
