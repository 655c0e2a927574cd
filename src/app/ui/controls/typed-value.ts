import { DestroyRef, inject, signal } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';

interface Field {
  /** Sends the text; false when it can't be the value. */
  save(text: string): boolean;
  /** Why a text can't be the value. */
  reason(): string;
  element(): Element | undefined;
}

/** What is typed where each change is saved at once: it goes out when the field is left, and when its view is closed. */
export function typedValue({ save, reason, element }: Field) {
  const logger = inject(LoggerService);
  /** What is typed and not sent yet. */
  const draft = signal<string | undefined>(undefined);
  const isRefused = signal(false);

  function type(text: string | null | undefined): void {
    isRefused.set(false);
    draft.set(text ?? '');
  }

  function send(): void {
    const text = draft();
    if (text === undefined) return;
    draft.set(undefined);
    isRefused.set(!save(text));
  }

  /** People who look something up in another app leave the page, but not the field: it keeps the focus, and they type on. */
  function leave(): void {
    if (document.hasFocus() || !element()?.contains(document.activeElement)) send();
  }

  inject(DestroyRef).onDestroy(() => {
    send();
    if (isRefused()) logger.showToast(reason(), 2500);
  });
  return { draft: draft.asReadonly(), isRefused: isRefused.asReadonly(), type, send, leave };
}
