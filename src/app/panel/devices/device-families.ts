import type { AjaxDevice } from '#panel/hub/hub-records';

/** New products of a family keep its word in their type. */
const family =
  (word: string) =>
  ({ deviceType }: Pick<AjaxDevice, 'deviceType'>): boolean =>
    deviceType.toLowerCase().includes(word);

export const isSiren = family('siren');
export const isKeypad = family('keypad');
export const isRangeExtender = family('rangeextender');
export const isOutdoor = family('outdoor');
