import { linkedSignal, type Signal } from '@angular/core';
import type { Shown } from './load.ts';

/** Milliseconds for which what stands below waits for the first answers, so that nothing moves under a finger. */
export const FIRST_ANSWERS = 4000;

export const isWaiting = (loads: readonly Shown<unknown>[]): boolean => loads.some(({ state }) => state().status === 'loading');

/** True from the moment when all were answered, or have failed: also while they are read anew. */
export const onceAnswered = (loads: () => readonly Shown<unknown>[]): Signal<boolean> =>
  linkedSignal<boolean, boolean>({
    source: () => !isWaiting(loads()),
    computation: (isAnswered, before) => isAnswered || !!before?.value,
  });
