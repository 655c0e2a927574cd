import { afterEach, beforeEach, vi } from 'vitest';

// The files share one window.
beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  for (const left of document.querySelectorAll('ion-modal, ion-alert, ion-popover, ion-loading, ion-toast')) left.remove();
});
