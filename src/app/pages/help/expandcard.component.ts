import { Component, input, model } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';

/** A card whose header opens and closes what the page placed inside it. */
@Component({
  selector: 'expandcard',
  template: `
    <ion-card [color]="color() || undefined">
      <h2>
        <button type="button" [attr.aria-expanded]="expanded()" (click)="expand()">
          @if (icon()) {
            <ion-icon [name]="icon()" aria-hidden="true" />
          }
          <span class="title">
            {{ title() }} <small>{{ secondTitle() }}</small>
          </span>
          <ion-icon [name]="expanded() ? 'chevron-up' : 'chevron-down'" color="dark" aria-hidden="true" />
        </button>
      </h2>
      <div class="content" [hidden]="!expanded()"><ng-content /></div>
    </ion-card>
  `,
  styleUrl: './expandcard.component.css',
  // The browser would show the title once more, as a tooltip.
  host: { '[attr.title]': 'null' },
  imports: [IonCard, IonIcon],
})
export class ExpandcardComponent {
  readonly title = input('');
  readonly secondTitle = input('');
  readonly icon = input('');
  readonly color = input('');
  readonly expanded = model(false);

  expand(): void {
    this.expanded.update(isExpanded => !isExpanded);
  }
}
