import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { frame } from '#testing/page';
import type { Ticks } from './boxes.component.ts';
import { chosenTicks } from './chosen-ticks.ts';

it('keeps what was ticked over a new reading, and forgets it when nothing is stored any more', () => {
  const stored = signal<Ticks | undefined>({ alarm: false, arm: false });
  TestBed.configureTestingModule({ providers: frame() });
  const chosen = TestBed.runInInjectionContext(() => chosenTicks(stored));
  chosen.ticked.update(ticks => ({ ...ticks, alarm: true }));
  stored.set({ alarm: false, arm: true });
  expect([chosen.ticked(), chosen.changes()]).toEqual([{ alarm: true, arm: true }, { alarm: true }]);
  stored.set(undefined); // the address was removed
  expect(chosen.hasChanges()).toBe(false);
});
