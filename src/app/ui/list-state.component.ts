import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { doubtAbout, hasFailed, sinceWhen, type Load, type LoadState } from '#core/load';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import type { IconName } from './icons.ts';
import { LoadFailedComponent } from './load-failed.component.ts';
import { RenewingComponent } from './renewing.component.ts';

/**
 * Stands above a list and tells what the list itself can't: that it is being read, that it couldn't be read or only in part,
 * since when it is old, that a search found nothing, or that there is nothing.
 */
@Component({
  selector: 'app-list-state',
  template: `
    @switch (status()) {
      @case ('loading') {
        <div class="blank"><ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" /></div>
      }
      @case ('failed') {
        <app-load-failed [since]="since()" (retry)="retry()" />
      }
      @case ('incomplete') {
        <ion-card><app-load-failed inCard [since]="since()" [isBusy]="doubt() === 'retrying'" (retry)="retry()" /></ion-card>
      }
      @case ('renewing') {
        <app-renewing [since]="since()" />
      }
      @case ('empty') {
        <div class="blank" [class.is-disarmed]="isGood()"><ion-icon [name]="icon()" aria-hidden="true" />{{ none() | tp }}{{ isGood() ? '!' : '' }}</div>
      }
    }
    @if (hits() === 0 && total()) {
      <button type="button" class="blank" (click)="searchEnded.emit()"><ion-icon name="search-outline" aria-hidden="true" />{{ 'NO_SEARCH_RES' | tp }}</button>
    }
  `,
  styles: `
    button {
      width: 100%;
      border: 0;
      background: none;
      font: inherit;
    }
  `,
  imports: [IonCard, IonIcon, IonSpinner, LoadFailedComponent, RenewingComponent, TranslatePipe],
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
  /** There being none is good news. */
  readonly isGood = input(false, { transform: booleanAttribute });
  /** A tap on "nothing found": the whole list is wanted again. */
  readonly searchEnded = output();

  protected readonly doubt = doubtAbout(this.loads);
  protected readonly status = computed(() => {
    const states = this.loads().map(({ state }) => state());
    const isLoading = ({ status }: LoadState<unknown>) => status === 'loading';
    if (isLoading(states[0]!) || (!this.total() && states.some(isLoading))) return 'loading';
    const doubt = this.doubt();
    if (!doubt) return this.total() ? 'shown' : 'empty';
    if (!this.total()) return doubt === 'unknown' ? 'failed' : 'loading';
    return doubt === 'renewing' ? 'renewing' : 'incomplete';
  });
  protected readonly since = computed(() => sinceWhen(...this.loads()));

  protected retry(): void {
    for (const load of this.loads()) if (hasFailed(load.state())) void load.run();
  }
}
