import { Directive, ElementRef, inject, input } from '@angular/core';
import { FormGroupDirective } from '@angular/forms';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { ownModal } from '#core/screen/modals';
import type { TextKey } from '#core/texts/translate.service';

let count = 0;

/** What the frames of pages and modals know of a form with one "Save". The form is the `[formGroup]` of the frame's element. */
@Directive()
export class SavedFormDirective {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly group = inject(FormGroupDirective, { self: true, optional: true });

  /** Sends what was typed, and closes the modal when that worked. If it fails, people read why, and the form stays as it is. */
  readonly save = input<() => Promise<unknown>>();
  /** The word on the button. */
  readonly word = input<TextKey>('SAVE');

  /** The form's id, by which the button outside of it finds it. */
  readonly id = `form-${++count}`;
  /** What else the form does with its record runs here, too: `frame.work.run('delete', …)`. */
  readonly work = ownModal().finishes(oneAtATime<'save' | 'delete'>());

  readonly hasChanges = (): boolean => !!this.save() && !!this.group?.form.dirty;

  async submit(): Promise<void> {
    const form = this.group?.form;
    if (form?.invalid) {
      form.markAllAsTouched();
      void this.element.nativeElement.querySelector<HTMLIonInputElement>('ion-input.ng-invalid')?.setFocus();
      return;
    }
    await this.work.run('save', async () => {
      await this.save()?.();
    });
  }
}
