import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { BusyButtonComponent } from '#ui/controls/busy-button.component';
import { AssistanceService } from './assistance.service.ts';
import { GeolocationService } from './geolocation.service.ts';
import type { ChatRoomRecord } from './help-records.ts';
import { Outbox } from './outbox.ts';

/** How the person's own calls stand, whichever part of the page is open: what isn't sent, who answers, and what is missing. */
@Component({
  selector: 'app-own-call',
  templateUrl: './own-call.component.html',
  styles: `
    :host {
      display: contents;
    }
    app-busy-button {
      flex: 1 0 100%;
    }
  `,
  imports: [BusyButtonComponent, IonButton, IonIcon, TranslatePipe],
})
export class OwnCallComponent {
  protected readonly assistance = inject(AssistanceService);
  protected readonly geolocation = inject(GeolocationService);
  protected readonly outbox = inject(Outbox);

  readonly connected = input(true);
  /** The group that is shown. */
  readonly room = input<ChatRoomRecord>();

  protected readonly isAlone = computed(() => {
    const [room, call] = [this.room(), this.assistance.call()];
    return !!room && room.id === call?.session.roomId && room.participants.every(email => email === call.session.requesterEmail);
  });

  protected readonly unsentAlerts = computed(() => this.outbox.unsent().filter(({ message, state }) => message.type === 'alert' && state === 'late'));
  /** What the latest alert, or the call that is out, has to do without. */
  protected readonly missing = computed<TextKey | undefined>(() => {
    const { isUnsent, isLimited } = this.geolocation;
    const failure = this.geolocation.failure() ?? (isUnsent() ? 'unsent' : isLimited() ? 'limited' : undefined);
    const missing = this.assistance.mySessionActive() ? failure : this.outbox.missing();
    return missing && MISSING[missing];
  });

  protected readonly time = (iso: string) => shownTime(new Date(iso), 'HH:mm:ss');
}

const MISSING = {
  refused: 'POSITION_REFUSED',
  unknown: 'POSITION_UNKNOWN',
  picture: 'WITHOUT_PLACE_PICTURE',
  unsent: 'POSITION_NOT_SENT',
  limited: 'POSITION_ONLY_OPEN',
} as const;
