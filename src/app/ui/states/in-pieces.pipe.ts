import { DestroyRef, Pipe, inject, signal, type PipeTransform } from '@angular/core';

/** Entries that are drawn at once, which fill a phone's screen, and those of each further piece. */
const FIRST = 20;
const PIECE = 20;

/**
 * A long list as it shall be drawn, `@for (event of list | inPieces; …)`: its beginning at once, the rest piece by piece, so that
 * the page answers meanwhile.
 */
@Pipe({ name: 'inPieces', pure: false })
export class InPiecesPipe implements PipeTransform {
  private readonly pieces = signal(0);
  private count = 0;
  private frame?: number | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.frame && cancelAnimationFrame(this.frame));
  }

  transform<T>(list: readonly T[]): readonly T[] {
    this.pieces(); // draws the next one
    // A list that is read anew stays as long as it was, or it would scroll back.
    this.count = Math.max(FIRST, Math.min(this.count, list.length));
    if (this.count < list.length) this.frame ??= requestAnimationFrame(() => this.add());
    return list.slice(0, this.count);
  }

  private add(): void {
    this.frame = undefined;
    this.count += PIECE;
    this.pieces.update(pieces => pieces + 1);
  }
}
