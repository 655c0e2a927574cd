import { Component, computed, inject, signal } from '@angular/core';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { defer, switchMap } from 'rxjs';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { live } from '#core/reading/live';
import type { StoredValues } from '#core/records/stored-values';
import { Modals } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { MessageDetailsPage } from './message-details.page.ts';
import { MessageService, listText, type Message } from './message.service.ts';
import { FIXED_SENDER, lookOf } from './severity.ts';

type Filter = StoredValues['selectedSeverity'];

/** What the alarm company wrote to the user, as it comes and goes. */
@Component({
  selector: 'app-messages',
  templateUrl: './messages.page.html',
  styles: `
    /* The filters have words of unequal length: on a narrow phone each gets only the room that it needs. */
    ion-segment {
      grid-auto-columns: auto;
      justify-content: stretch;
    }
    ion-segment-button {
      --padding-start: 6px;
      --padding-end: 6px;
    }
    .is-info {
      color: var(--ion-color-secondary);
    }
  `,
  imports: [IonCard, IonIcon, IonItem, IonLabel, IonSegment, IonSegmentButton, LoadedDirective, PageFrameComponent, TranslatePipe],
})
export class MessagesPage implements ViewWillEnter {
  private readonly account = inject(AccountService);
  private readonly messageService = inject(MessageService);
  private readonly modals = inject(Modals);
  private readonly store = inject(Store);

  protected readonly filters = [
    { value: 'all', label: 'ALL' },
    { value: 'info', label: 'info' },
    { value: 'warning', label: 'warning' },
    { value: 'alert', label: 'alert' },
  ] as const;
  protected readonly sender = FIXED_SENDER;
  protected readonly lookOf = lookOf;

  protected readonly messages = live(() =>
    defer(() => this.account.current()).pipe(switchMap(user => this.messageService.getMessagesByEmail(user?.email ?? ''))),
  );
  protected readonly selectedSeverity = signal<Filter>('all');
  protected readonly shown = computed(() => {
    const [state, wanted] = [this.messages.state(), this.selectedSeverity()];
    if (state.status !== 'ready') return undefined;
    const chosen = state.value.filter(({ severity }) => wanted === 'all' || severity === wanted);
    return chosen.map(message => ({ message, text: listText(message.message), time: shownTime(new Date(message.date?.added ?? ''), 'HH:mm · MMM dd') }));
  });

  constructor() {
    void this.store.get('selectedSeverity').then(stored => this.selectedSeverity.set(stored ?? 'all'));
  }

  ionViewWillEnter(): void {
    void this.messages.run();
  }

  protected readonly refresh = () => this.messages.run();

  protected choose(severity: unknown): void {
    this.selectedSeverity.set(severity as Filter);
    void this.store.set('selectedSeverity', severity as Filter);
  }

  protected async presentModal(message: Message): Promise<void> {
    await this.modals.open(MessageDetailsPage, { message }, { cssClass: 'almostFullSizeModal', closesOutside: true });
  }
}
