import { computed, effect, linkedSignal, type Signal } from '@angular/core';

/** Fills a phone's screen. */
const FIRST = 20;
const PIECE = 20;

/** A long list as it shall be drawn: its beginning at once, the rest piece by piece, so that the page answers meanwhile. */
export function inPieces<T>(list: Signal<readonly T[]>): Signal<readonly T[]> {
  // A list that is read anew stays as long as it was, or it would scroll back.
  const count = linkedSignal<number, number>({
    source: () => list().length,
    computation: (length, before) => Math.max(FIRST, Math.min(before?.value ?? 0, length)),
  });
  effect(onCleanup => {
    if (count() >= list().length) return;
    const frame = requestAnimationFrame(() => count.update(drawn => drawn + PIECE));
    onCleanup(() => cancelAnimationFrame(frame));
  });
  return computed(() => list().slice(0, count()));
}
