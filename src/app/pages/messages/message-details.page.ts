import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownModal } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import type { Message } from './message.service.ts';
import { FIXED_SENDER, lookOf } from './severity.ts';

/** One message, whole. Its HTML goes through Angular's sanitiser: text, headings, lists and the like stay; styles and whatever could run go. */
@Component({
  selector: 'app-message-details',
  template: `
    @let letter = message();
    <app-modal-frame [heading]="letter.title || sender">
      <article class="letter">
        <p [class]="'severity ' + (look()?.state ?? '')">
          @if (look(); as look) {
            <ion-icon [name]="look.icon" aria-hidden="true" /><b>{{ letter.severity! | tp }}</b>
          }
          <time>{{ time() }}</time>
        </p>
        <h1 [innerHTML]="letter.subject"></h1>
        <div [innerHTML]="letter.message"></div>
      </article>
    </app-modal-frame>
  `,
  host: { '(click)': 'openOutside($event)' },
  imports: [IonIcon, ModalFrameComponent, TranslatePipe],
})
export class MessageDetailsPage {
  readonly own = ownModal();
  readonly message = input.required<Message>();

  protected readonly sender = FIXED_SENDER;
  protected readonly look = computed(() => lookOf(this.message()));
  protected readonly time = computed(() => shownTime(new Date(this.message().date?.added ?? ''), 'MMM dd, yyyy, HH:mm'));

  /** Links in a message open in the browser: the app stays where it is. */
  protected openOutside(event: Event): void {
    const link = (event.target as Element).closest('a');
    if (!link?.protocol.startsWith('http')) return;
    event.preventDefault();
    open(link.href, '_blank', 'noopener');
  }
}
