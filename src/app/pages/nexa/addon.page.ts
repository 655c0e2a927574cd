import { Component, input } from '@angular/core';
import { ownModal } from '#core/screen/modals';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import type { NexaAddon } from './nexa-records.ts';

/** What an add-on of the bridge shows. The add-on writes the HTML, so Angular lets only harmless parts in. Nothing opens this page yet. */
@Component({
  selector: 'app-addon',
  template: `<app-modal-frame [heading]="addon().name"><div class="letter" [innerHTML]="addon().html ?? ''"></div></app-modal-frame>`,
  imports: [ModalFrameComponent],
})
export class AddonPage {
  readonly own = ownModal();

  readonly addon = input.required<NexaAddon>();
}
