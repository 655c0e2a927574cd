import { Component, signal } from '@angular/core';
import type { LoadState, Shown } from '#core/reading/load';
import { click, enterPage, settle } from '#testing/page';
import { LoadedDirective } from './loaded.directive.ts';

function reading<T>(first: LoadState<T>) {
  const [state, isReading] = [signal(first), signal(false)];
  return { state, isReading, run: vi.fn(async () => undefined) } satisfies Shown<T>;
}
type Reading<T> = ReturnType<typeof reading<T>>;

let zones: Reading<string[]>;
let areas: Reading<string>;

@Component({
  template: `<ng-container *appLoaded="zones; let list; none: 'NO_ZONE_ADDED'; also: [areas]">List: {{ list.join() }}</ng-container>`,
  imports: [LoadedDirective],
})
class ZonesList {
  readonly zones = zones;
  readonly areas = areas;
}

const ready = <T>(value: T): LoadState<T> => ({ status: 'ready', value, outdated: false });
const old = <T>(value: T): LoadState<T> => ({ status: 'ready', value, outdated: true, time: new Date(2026, 2, 14, 7, 5) });
const [loading, failed] = [{ status: 'loading' }, { status: 'failed' }] as const;
const [NONE, FAILURE, OLD] = ['No zone has been added to the system', 'Failed to connect', 'Not up to date. Last read: '];

it.each<[zones: LoadState<string[]>, areas: LoadState<string>, isReading: boolean, expected: RegExp]>([
  [loading, ready('A'), true, /^Please wait...$/],
  [failed, ready('A'), false, RegExp(`^${FAILURE}.*Retry$`)],
  [ready(['hall']), loading, true, /^List: hall$/],
  [ready(['hall']), failed, false, /^Something went wrong.*Retry.*List: hall$/],
  [old(['hall']), ready('A'), false, RegExp(`^${OLD}.*Retry.*List: hall$`)],
  [old(['hall']), ready('A'), true, RegExp(`^${OLD}[^R]*List: hall$`)],
  [ready([]), ready('A'), false, RegExp(`^${NONE}$`)],
  // Nobody knows that there are none.
  [ready([]), loading, true, /^Please wait...$/],
  [ready([]), failed, false, RegExp(`^${FAILURE}.*Retry$`)],
  [old([]), ready('A'), true, /^Please wait...$/],
  [old([]), ready('A'), false, RegExp(`^${OLD}.*Retry$`)],
])('of %j and %j, being read: %s, it shows %s', async (first, second, isReading, expected) => {
  [zones, areas] = [reading(first), reading(second)];
  zones.isReading.set(isReading);
  areas.isReading.set(isReading);
  const page = await enterPage(ZonesList);
  const spinner = page.querySelector('ion-spinner')?.getAttribute('aria-label') ?? '';
  expect(`${spinner}${page.textContent.replace(/\s+/g, ' ').trim()}`).toMatch(expected);
});

it('follows each answer, and a retry asks only for what is missing', async () => {
  [zones, areas] = [reading<string[]>(ready(['hall'])), reading<string>(failed)];
  const page = await enterPage(ZonesList);
  await click(page, 'ion-button', 'Retry');
  expect([zones.run.mock.calls.length, areas.run.mock.calls.length]).toEqual([0, 1]);
  areas.state.set(ready('A'));
  for (const value of [['hall', 'door'], [], ['window']]) {
    zones.state.set(ready(value));
    await settle();
    expect(page.textContent.trim()).toBe(value.length ? `List: ${value.join()}` : NONE);
  }
});
