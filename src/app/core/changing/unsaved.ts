import { DestroyRef, Injectable, inject } from '@angular/core';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';

/** What people have typed and not saved. Whoever leads them away on their own wish asks here; the end of a session doesn't. */
@Injectable({ providedIn: 'root' })
export class Unsaved {
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);
  private readonly forms = new Set<() => boolean>();

  /** For a page's form, as long as the page lives. */
  watch(hasChanges: () => boolean, destroyRef: DestroyRef): void {
    this.forms.add(hasChanges);
    destroyRef.onDestroy(() => this.forms.delete(hasChanges));
  }

  async mayLeave(): Promise<boolean> {
    return ![...this.forms].some(hasChanges => hasChanges()) || this.ask();
  }

  ask(): Promise<boolean> {
    return this.overlays.presentConfirmALert(this.tp.transform('LEAVE_UNSAVED'), this.tp.transform('LEAVE_UNSAVED_INFO'));
  }
}
