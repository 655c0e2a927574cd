import type { AjaxDevice } from '#panel/hub/hub-records';

/** A family is known by a word in the type, which its new products have, too. */
const family =
  (word: string) =>
  ({ deviceType }: Pick<AjaxDevice, 'deviceType'>): boolean =>
    deviceType.toLowerCase().includes(word);

export const isSiren = family('siren');
export const isKeypad = family('keypad');
export const isRangeExtender = family('rangeextender');
export const isOutdoor = family('outdoor');
