import { Component, computed, forwardRef, inject, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import * as z from 'zod/mini';
import { RecentChanges } from '#core/changing/recent-changes';
import { onceAnswered } from '#core/reading/answered';
import { load } from '#core/reading/load';
import { yesOrNo } from '#core/records/list-of';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { NotificationModeFlags } from '#sdk/notification-mode';
import { SdkService } from '#sdk/sdk.service';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { CurrentPanel } from '#panel/current-panel';
import { BoxComponent } from './box.component.ts';
import { NotificationCard } from './notification-card.ts';

type Flag = keyof NotificationModeFlags;
const Settings = z.object({ recipient_modeData: z.record(z.string(), yesOrNo) });

/** What a PowerManage server tells the user by e-mail. */
@Component({
  selector: 'app-tyco-mail-card',
  template: `
    <ion-card>
      <h2 class="card-title">
        <ion-icon name="mail" aria-hidden="true" /><span
          >{{ 'RECEIVE_EMAIL_NOTIFICATIONS' | tp }}<small>{{ email() }}</small></span
        >
      </h2>
      <div *appLoaded="flags; let flags" class="boxes">
        @for (flag of names(); track flag) {
          <app-box [value]="flags[flag]" [command]="tycoNotiChange(flag)">{{ textOf(flag) | tp }}</app-box>
        }
      </div>
    </ion-card>
  `,
  providers: [{ provide: NotificationCard, useExisting: forwardRef(() => TycoMailCardComponent) }],
  imports: [BoxComponent, IonCard, IonIcon, LoadedDirective, TranslatePipe],
})
export class TycoMailCardComponent implements NotificationCard {
  private readonly current = inject(CurrentPanel);
  private readonly recent = inject(RecentChanges);
  private readonly sdk = inject(SdkService);

  readonly email = input.required<string>();

  protected readonly flags = load(async () => this.recent.in(await this.place(), await this.read()));
  readonly isAnswered = onceAnswered(() => [this.flags]);
  protected readonly names = computed(() => {
    const state = this.flags.state();
    return state.status === 'ready' ? (Object.keys(state.value).sort() as Flag[]) : undefined;
  });
  protected readonly textOf = (flag: Flag) => `${flag}_EVENTS` as const;
  /** All flags are sent together, as one number. So each change waits until the server tells the one before. */
  private last: Promise<unknown> = Promise.resolve();

  constructor() {
    void this.flags.run();
  }

  reload(): Promise<void> {
    return this.flags.run();
  }

  protected readonly tycoNotiChange = (flag: Flag) => (isOn: boolean) => {
    const change = this.last.then(async () => {
      const place = await this.place();
      const change = (flags: NotificationModeFlags) => ({ ...flags, [flag]: isOn });
      const data = change(await this.recent.settled(place, () => this.read()));
      await this.current.askOf('tyco', ({ tyco }) => this.sdk.updateEmailNotifications({ ...tyco, body: { Simple: true, data } }));
      this.recent.add(place, change);
      this.flags.update(() => data);
    });
    this.last = change.catch(() => undefined);
    return change;
  };

  private async place(): Promise<string> {
    return `${await this.current.id()} mails`;
  }

  private async read(): Promise<NotificationModeFlags> {
    const reply = await this.current.askOf('tyco', ({ tyco }) => this.sdk.emailNotifications({ ...tyco, body: { Simple: true } }));
    return Settings.parse(reply).recipient_modeData as NotificationModeFlags;
  }
}
