import type { TextKey } from '#core/texts/translate.service';
import type { Wording } from '#core/texts/wording';
import type { AjaxDevice, AjaxGroup, AjaxRoom } from '#panel/hub/hub-records';
import { has } from './record-path.ts';

/** What people can choose from in some settings. */
export interface Places {
  /** Undefined as long as nobody knows them. */
  readonly rooms: readonly AjaxRoom[] | undefined;
  readonly groups: readonly AjaxGroup[];
}

export type Option = readonly [value: string, text: Wording];

interface Row {
  /** Its place in the device's record, as a path. */
  readonly key: string;
  /** Tells settings apart that have the same `key`. */
  readonly id?: string;
  readonly label: Wording;
  /** Only a device with this field has the setting; `null` counts as having it. Missing: the field in `key`. */
  readonly needs?: string;
  readonly when?: (device: AjaxDevice, places: Places) => boolean;
}

interface Saved extends Row {
  /** What the control shows, where the record holds it in another form. */
  readonly read?: (stored: unknown) => unknown;
  /** What is stored for the wanted value. `stored` is what the record holds by now. */
  readonly write?: (wanted: unknown, stored: unknown) => unknown;
  /** Other fields that change with this one. */
  readonly also?: (wanted: unknown) => Partial<AjaxDevice>;
}

/** A row of the table of settings. */
export type Setting =
  | (Saved & { readonly kind: 'switch' })
  | (Saved & {
      readonly kind: 'choice';
      readonly options: (device: AjaxDevice, places: Places) => readonly Option[];
      /** Told once somebody has chosen this. */
      readonly notice?: { readonly value: string; readonly header: TextKey; readonly text: TextKey };
    })
  | (Saved & { readonly kind: 'number'; readonly min: number; readonly max: number; readonly outside: TextKey })
  | (Saved & { readonly kind: 'slider'; readonly min: number; readonly max: number })
  | (Saved & { readonly kind: 'text'; readonly longest: number; readonly outside: TextKey })
  | (Saved & { readonly kind: 'code' })
  | (Row & { readonly kind: 'remark' });

export type SavedSetting = Exclude<Setting, { kind: 'remark' }>;

export const isShown = ({ key, needs = key, when }: Setting, device: AjaxDevice, places: Places): boolean =>
  has(device, needs) && (!when || when(device, places));
