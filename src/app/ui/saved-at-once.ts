import { afterRenderEffect, computed, inject, signal, type Signal } from '@angular/core';
import { Freshness } from '#core/freshness';
import { LoggerService } from '#core/logger.service';

export interface SavedAtOnce<T> {
  /** What the user wants, while that is on its way; otherwise the value. */
  readonly shown: Signal<T>;
  readonly isSending: Signal<boolean>;
  /** What is wanted while something is on its way goes afterwards, and only the last of it. */
  change(wanted: T): Promise<void>;
}

/**
 * What the controls have in common that send each change at once. `draw` sets the control, also after each touch: Ionic's
 * controls move by themselves, even when our value stays the same.
 */
export function savedAtOnce<T>(value: () => T, send: (wanted: T) => Promise<unknown>, draw: (shown: T) => void): SavedAtOnce<T> {
  const logger = inject(LoggerService);
  const wish = signal<{ readonly wanted: T } | undefined>(undefined);
  const shown = computed(() => (wish() ?? { wanted: value() }).wanted);
  const touches = signal(0);
  inject(Freshness).waitFor(() => !!wish());

  afterRenderEffect({
    write: () => {
      touches();
      draw(shown());
    },
  });

  async function change(wanted: T): Promise<void> {
    const isSending = !!wish();
    wish.set({ wanted });
    touches.update(count => count + 1);
    if (isSending) return;
    let sent: T;
    do {
      sent = shown();
      try {
        await send(sent);
      } catch (error) {
        logger.tell(error);
      }
    } while (shown() !== sent);
    wish.set(undefined);
    touches.update(count => count + 1);
  }
  return { shown, isSending: computed(() => !!wish()), change };
}
