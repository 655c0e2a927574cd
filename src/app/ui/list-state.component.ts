import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { hasFailed, type Load } from '#core/load';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import type { IconName } from './icons.ts';
import { LoadFailedComponent } from './load-failed.component.ts';

/**
 * Stands above a list and tells what the list itself can't: that it is being read, that it couldn't be read or only in part,
 * that a search found nothing, or that there is nothing.
 */
@Component({
  selector: 'app-list-state',
  template: `
    @switch (status()) {
      @case ('loading') {
        <div class="blank"><ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" /></div>
      }
      @case ('failed') {
        <app-load-failed (retry)="retry()" />
      }
      @case ('incomplete') {
        <ion-card><app-load-failed inCard (retry)="retry()" /></ion-card>
      }
      @case ('empty') {
        <div class="blank"><ion-icon [name]="icon()" aria-hidden="true" />{{ none() | tp }}</div>
      }
    }
    @if (hits() === 0 && total()) {
      <div class="blank"><ion-icon name="search-outline" aria-hidden="true" />{{ 'NO_SEARCH_RES' | tp }}</div>
    }
  `,
  styles: `
    ion-card {
      padding-top: 12px;
    }
  `,
  imports: [IonCard, IonIcon, IonSpinner, LoadFailedComponent, TranslatePipe],
})
export class ListStateComponent {
  /** The first reads the list, the others what else belongs to it. */
  readonly loads = input.required<readonly [Load<unknown>, ...Load<unknown>[]]>();
  readonly total = input.required<number>();
  /** While something is searched: how much of the list is shown. */
  readonly hits = input<number>();
  /** "There are none", as a text and a picture. */
  readonly none = input.required<TextKey>();
  readonly icon = input<IconName>('file-tray-outline');

  protected readonly status = computed(() => {
    const states = this.loads().map(({ state }) => state());
    const { status } = states[0]!;
    if (status !== 'ready') return status;
    if (states.some(hasFailed)) return this.total() ? 'incomplete' : 'failed';
    return this.total() ? 'shown' : 'empty';
  });

  protected retry(): void {
    for (const load of this.loads()) if (hasFailed(load.state())) void load.run();
  }
}
