import { Component, ViewEncapsulation, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { isWaiting, onceAnswered, overdue } from '#core/reading/answered';
import { doubtAbout, sinceWhen, type Shown } from '#core/reading/load';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { CardOrder } from '../card-order.ts';
import { ControlContext } from '../control-context.ts';
import { HoldDirective } from '../hold.directive.ts';

/**
 * The frame of a card on the control page: a title, which can be held to reorder the cards, and below it what the card shows.
 * Until it is known whether there is anything, the cards below wait some seconds, so that none moves under a finger.
 * Chips in a `<div class="chips">` stand two to a row; a last one alone takes the whole row.
 */
@Component({
  selector: 'app-dashboard-card',
  templateUrl: './dashboard-card.component.html',
  styleUrl: './dashboard-card.component.css',
  encapsulation: ViewEncapsulation.None, // reaches what the cards place inside
  imports: [HoldDirective, IonCard, IonIcon, IonReorder, IonSpinner, LoadFailedComponent, TranslatePipe],
})
export class DashboardCardComponent {
  protected readonly context = inject(ControlContext);
  protected readonly order = inject(CardOrder);

  readonly heading = input.required<TextKey>();
  readonly icon = input.required<IconName>();
  /** Where a tap on the title leads, like "events". */
  readonly page = input('');
  /** The card is a link and nothing else: only its icon can be held. */
  readonly isHeldByIcon = input(false, { transform: booleanAttribute });
  /** It stands above the cards that can be moved. */
  readonly isFixed = input(false, { transform: booleanAttribute });

  /** What the card shows. It also tells when that can't be read, or is old. */
  readonly loads = input<readonly Shown<unknown>[]>([]);
  /** What else decides whether there is anything to show. When it fails, this card says nothing of it. */
  readonly waitsFor = input<readonly Shown<unknown>[]>([]);
  /** There is nothing to show: no card, unless it has to tell that `loads` are awaited, old or unknown. */
  readonly isEmpty = input(false);
  readonly retry = output();

  private readonly isLate = overdue();
  private readonly wasAnswered = onceAnswered(() => [...this.loads(), ...this.waitsFor()]);
  protected readonly isAwaited = computed(() => !this.wasAnswered() && !this.isLate());
  protected readonly isReading = computed(() => isWaiting(this.loads()));
  protected readonly doubt = doubtAbout(this.loads);
  protected readonly since = computed(() => sinceWhen(...this.loads()));
  protected readonly isUnknown = computed(() => !!this.doubt() && this.doubt() !== 'renewing');
  protected readonly isShown = computed(() => !this.isAwaited() && (!this.isEmpty() || this.isReading() || this.isUnknown()));
  protected readonly isMovable = computed(() => this.order.isActive() && !this.isFixed());
}
