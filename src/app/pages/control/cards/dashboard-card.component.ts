import { Component, ViewEncapsulation, booleanAttribute, computed, inject, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { TranslatePipe } from '#core/translate.pipe';
import type { TextKey } from '#core/translate.service';
import { HoldDirective } from '#ui/hold.directive';
import type { IconName } from '#ui/icons';
import { CardOrder } from '../card-order.ts';
import { ControlContext } from '../control-context.ts';

/**
 * The frame of a card on the control page: a title, which can be held to reorder the cards, and below it what the card shows.
 * Chips in a `<div class="chips">` stand two to a row; a last one alone takes the whole row.
 */
@Component({
  selector: 'app-dashboard-card',
  templateUrl: './dashboard-card.component.html',
  styleUrl: './dashboard-card.component.css',
  encapsulation: ViewEncapsulation.None, // reaches what the cards place inside
  imports: [HoldDirective, IonCard, IonIcon, IonReorder, TranslatePipe],
})
export class DashboardCardComponent {
  protected readonly context = inject(ControlContext);
  protected readonly order = inject(CardOrder);

  readonly heading = input.required<TextKey>();
  readonly icon = input.required<IconName>();
  /** Where a tap on the title leads, like "events". */
  readonly page = input('');
  /** It stands above the cards that can be moved. */
  readonly isFixed = input(false, { transform: booleanAttribute });

  protected readonly isMovable = computed(() => this.order.isActive() && !this.isFixed());
}
