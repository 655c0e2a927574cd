import { DestroyRef, inject, linkedSignal, signal, type Signal } from '@angular/core';
import type { Shown } from './load.ts';

/** Milliseconds that the lower part of a page waits for the first answers of the upper one, so that nothing moves under a finger. */
const FIRST_ANSWERS = 4000;

/** True when a view has waited that long. */
export function overdue(): Signal<boolean> {
  const isLate = signal(false);
  const timer = setTimeout(() => isLate.set(true), FIRST_ANSWERS);
  inject(DestroyRef).onDestroy(() => clearTimeout(timer));
  return isLate.asReadonly();
}

export const isWaiting = (loads: readonly Shown<unknown>[]): boolean => loads.some(({ state }) => state().status === 'loading');

/** True from the moment when all were answered, or have failed: also while they are read anew. */
export const onceAnswered = (loads: () => readonly Shown<unknown>[]): Signal<boolean> =>
  linkedSignal<boolean, boolean>({
    source: () => !isWaiting(loads()),
    computation: (isAnswered, before) => isAnswered || !!before?.value,
  });
