import type { TranslatePipe } from './translate.pipe.ts';
import type { TextKey } from './translate.service.ts';

type Texts = Pick<TranslatePipe, 'transform' | 'word'>;

/** What tables hold in place of a text, which depends on the language: its key, or what makes it. */
export type Wording = TextKey | ((tp: Texts) => string);

export const say = (tp: Texts, wording: Wording): string => (typeof wording === 'function' ? wording(tp) : tp.transform(wording));

/** "Motion detector sensitivity" */
export const joined =
  (first: TextKey, second: TextKey, between = ' '): Wording =>
  tp =>
    tp.transform(first) + between + tp.transform(second).toLowerCase();

/** "Alarm duration, sec" */
export const inUnit = (what: TextKey, unit: TextKey): Wording => joined(what, unit, ', ');
