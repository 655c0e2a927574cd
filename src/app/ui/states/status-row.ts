import { yesOrNo } from '#core/records/list-of';
import { quantity } from '#core/texts/quantity';
import type { TranslatePipe } from '#core/texts/translate.pipe';
import { say, type Wording } from '#core/texts/wording';
import type { IconName } from '#ui/pictures/icons';

/** How something is, in words. */
export interface Status {
  readonly text: string;
  /** Shown in red; all else isn't. */
  readonly isWrong?: boolean;
  /** Full bars, out of three; then `text` is only for screen readers. */
  readonly bars?: number;
}

type Of<Value> = (value: Value, tp: TranslatePipe) => Status;

/** A row of a table that tells how a device or a hub is. */
export interface StatusRow<Item extends object> {
  /** The item's member. The row shows when the item has it, also as `null`, and `when` allows it. */
  readonly key: string;
  readonly when?: (item: Item) => boolean;
  readonly label: Wording;
  readonly icon: IconName;
  readonly status: (value: unknown, tp: TranslatePipe, item: Item) => Status;
}

/** A status as it is shown. */
export interface StatusLine extends Status {
  readonly key: string;
  readonly icon: IconName;
  readonly label: string;
}

export const linesOf = <Item extends object>(table: readonly StatusRow<Item>[], item: Item, tp: TranslatePipe): StatusLine[] =>
  table
    .filter(({ key, when }) => key in item && (!when || when(item)))
    .map(({ key, icon, label, status }) => ({ key, icon, label: say(tp, label), ...status((item as Record<string, unknown>)[key], tp, item) }));

// ── Ways to show a value ──

/** Stands in a row whose value is missing. */
export const UNKNOWN = '-';

/** The value as it stands, with its unit. */
export const measured =
  (unit = '', perUnit = 1): Of<unknown> =>
  value => ({ text: (value ?? '') === '' ? UNKNOWN : typeof value === 'number' ? quantity(value / perUnit, unit) : `${String(value)}${unit}` });

/** One text when the value is true, another one when it is false. Anything else says neither that it is well nor that it isn't. */
export const either =
  (whenTrue: Wording, whenFalse: Wording, isWrong = false): Of<unknown> =>
  (value, tp) => {
    const { data: isTrue } = yesOrNo.safeParse(value);
    return { text: isTrue === undefined ? UNKNOWN : say(tp, isTrue ? whenTrue : whenFalse), isWrong: isWrong && isTrue === true };
  };

export const onOrOff = either('ON', 'OFF');

/** A vendor's word, translated if the app knows it. */
export const word: Of<unknown> = (value, tp) => ({ text: tp.word(value as string | null) });

/** Texts by the value; for another value there is none. */
export const oneOf =
  (texts: Partial<Record<string, Wording>>): Of<unknown> =>
  (value, tp) => {
    const text = texts[String(value)];
    return { text: text ? say(tp, text) : '' };
  };

/** How strong a signal is. The first word means that there is none. */
export const barsOf =
  (...levels: readonly [none: string, weak: string, normal: string, strong: string]): Of<unknown> =>
  (value, tp) => {
    const bars = levels.indexOf(value as string);
    return { text: tp.word(value as string | null), isWrong: bars === 0, ...(bars > 0 && { bars }) };
  };
