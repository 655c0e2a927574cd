import { Component, effect, inject, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { onceAnswered } from '#core/reading/answered';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { Membership } from './membership.ts';
import { OpenPeople, PEOPLE_PROVIDERS } from './open-people.ts';
import { PersonRowComponent } from './person-row.component.ts';

/** Who may use the open panel, and what they may do there. With `pro` in its address it shows a hub's installers instead. */
@Component({
  selector: 'app-users',
  templateUrl: './users.page.html',
  providers: PEOPLE_PROVIDERS,
  imports: [IonButton, IonCard, IonIcon, IonSpinner, LoadedDirective, PageFrameComponent, PersonRowComponent, TranslatePipe],
})
export class UsersPage implements ViewWillEnter {
  private readonly open = inject(OpenPeople);
  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap);
  protected readonly membership = inject(Membership);

  protected readonly people = this.open.people;
  protected readonly reload = this.open.reload;

  /** At first the page waits for all its parts: one that came later would move the others under the finger. */
  protected readonly areTogether = onceAnswered(() => {
    const parts = this.people()
      ?.sections()
      .flatMap(({ people, also = [] }) => [people, ...also]);
    return parts ? [this.membership.records, ...parts] : [this.membership.records];
  });

  constructor() {
    effect(() => {
      const [people, isPro] = [this.people(), !!this.query()?.get('pro')];
      untracked(() => people?.showInstallers?.(isPro));
    });
  }

  ionViewWillEnter(): void {
    void this.reload();
  }
}
