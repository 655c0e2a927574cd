import { Injectable } from '@angular/core';
import { readable } from './translate.pipe.ts';

/** Sorting, searching, and texts in the form that people or other programs want. */
@Injectable({ providedIn: 'root' })
export class UtilsService {
  /** The records whose field holds the text, in any letter case. */
  filterResultByText<T extends object>(list: readonly T[], text: string, field = 'name' as keyof T): T[] {
    const wanted = text.toLowerCase();
    return list.filter(record => record[field] && String(record[field]).toLowerCase().includes(wanted));
  }

  sortResultsById<T extends Record<'id', string>>(list: T[]): T[] {
    return this.sortResultsByAny(list, 'id');
  }

  sortResultsByName<T extends Record<'name', string>>(list: T[]): T[] {
    return this.sortResultsByAny(list, 'name');
  }

  sortResultsByVendor<T extends Record<'type', string>>(list: T[]): T[] {
    return this.sortResultsByAny(list, 'type');
  }

  /** Sorts the list itself. Accents and letter case don't count. */
  sortResultsByAny<Field extends string, T extends Record<Field, string>>(list: T[], field: Field): T[] {
    const keys = new Map(list.map(record => [record, plain(record[field])]));
    return list.sort((a, b) => compare(keys.get(a)!, keys.get(b)!));
  }

  /** Sorts the list itself, the greatest first unless told otherwise. */
  sortResultsByAnyNumber<Field extends string, T extends Record<Field, number>>(list: T[], field: Field, ascending = false): T[] {
    return list.sort((a, b) => (ascending ? a[field] - b[field] : b[field] - a[field]));
  }

  /** "colon": 00:1A:2B from 001a2b; "simple": without colons. */
  mac(value: string, format: 'colon' | 'simple'): string {
    return format === 'simple' ? value.replaceAll(':', '') : (value.match(/..?/g) ?? []).join(':').toUpperCase();
  }

  macSeparateAndUppercase(value: string): string {
    return this.mac(value, 'colon');
  }

  /** SMOKE_DETECTOR: Smoke detector */
  transformTranslateTextToNormal(text: string | null | undefined): string {
    return readable(text ?? '');
  }

  /** Hours from UTC to the phone's time now, negative in the west. */
  getUserLocalTimezoneInNumber(): number {
    return -new Date().getTimezoneOffset() / 60 || 0; // no -0
  }

  /** All beginnings of the text, for search fields in the back office. */
  getAllSubstrings(text: string | null | undefined): string[] {
    const lower = (text ?? '').toLowerCase();
    return Array.from(lower, (_, index) => lower.slice(0, index + 1));
  }
}

/** Without accents and capitals: what a search compares. */
export const plain = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
const compare = (a: string, b: string) => (a === b ? 0 : a > b ? 1 : -1);
