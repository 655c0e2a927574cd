import { Component } from '@angular/core';
import { Device } from '#platform/phone/device';
import { enterPage } from '#testing/page';
import { MacSeparatorDirective } from './mac-separator.directive.ts';

@Component({ template: '<input macSeparator />', imports: [MacSeparatorDirective] })
class FieldPage {}

/** What stands in the field after these keys; `|` is where the caret was before, `[` and `]` are around a selection. */
async function typed(before: string, keys: string[], platform = 'ios'): Promise<string> {
  const page = await enterPage(FieldPage, { providers: [{ provide: Device, useValue: { platform, languages: [] } }] });
  const field = page.querySelector('input')!;
  field.value = before.replace(/[[\]|]/g, '');
  const start = before.search(/[[|]/);
  if (start >= 0) field.setSelectionRange(start, before.includes(']') ? before.indexOf(']') - 1 : start);
  for (const key of keys) {
    const isHeldBack = !field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    if (key.length === 1 && !isHeldBack) field.setRangeText(key, field.selectionStart!, field.selectionEnd!, 'end');
    else if (isHeldBack && key.length > 1) throw new Error(`${key} was held back`);
  }
  return field.value;
}

it.each<[string, before: string, keys: string[], after: string]>([
  ['twelve digits become pairs, and more is not taken', '', [...'001d94061A09f '], '00:1d:94:06:1A:09'],
  ['blanks are left out', '', [...'00 1d'], '00:1d'],
  ['typed colons are not doubled', '', [...'00:1d:9'], '00:1d:9'],
  ['keys that insert nothing add nothing', '00', ['Shift', 'ArrowLeft', 'Backspace', 'Tab'], '00'],
  ['keys that insert nothing work in a full field', '00:1d:94:06:1A:09', ['Backspace', 'Delete', 'Tab', 'Enter'], '00:1d:94:06:1A:09'],
  ['a full one can be replaced', '[00:1d:94:06:1A:09]', ['a', 'b', 'c'], 'ab:c'],
  ['a digit goes where the caret stands', '0|0', ['1'], '010'],
])('%s', async (_, before, keys, after) => expect(await typed(before, keys)).toBe(after));

it('takes on Android what is typed', async () => expect(await typed('', [...'00 1d'], 'android')).toBe('00 1d'));
