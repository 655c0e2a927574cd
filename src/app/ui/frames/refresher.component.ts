import { Component, input } from '@angular/core';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';

/** Reads a page anew when it is pulled down. Stands first in its `ion-content`. */
@Component({
  selector: 'app-refresher',
  template: `<ion-refresher slot="fixed" (ionRefresh)="pull($event)"><ion-refresher-content /></ion-refresher>`,
  styles: ':host { display: contents }',
  host: { slot: 'fixed' },
  imports: [IonRefresher, IonRefresherContent],
})
export class RefresherComponent {
  /** Done when everything was read, or has failed. */
  readonly reload = input.required<() => Promise<unknown>>();

  protected async pull({ target }: { target: { complete(): Promise<void> } }): Promise<void> {
    await this.reload()();
    await target.complete();
  }
}
