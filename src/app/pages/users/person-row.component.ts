import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, input, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { AddressComponent } from '#ui/states/address.component';
import type { Person } from './people.ts';

/** Somebody in a list. A tap on the row opens the person, or tells more. */
@Component({
  selector: 'app-person-row',
  template: `
    @let who = person();
    <ion-item [button]="!!answer() && !hasButtons()" [detail]="!!who.open" [lines]="last() ? 'none' : 'inset'" (click)="answer()?.()">
      <span slot="start" class="row-icon" [class]="who.state" [class.busy]="busy()" aria-hidden="true">
        @if (picture(); as address) {
          <img [src]="address" alt="" (error)="missing.set(address)" />
        } @else if (who.icon) {
          <ion-icon [name]="who.icon" />
        } @else {
          {{ who.number ?? initials() }}
        }
        @if (who.isPrivacyManager) {
          <ion-icon class="mark" name="star" color="warning" />
        }
      </span>
      @if (who.actions?.length) {
        <div class="member">
          <ng-container [ngTemplateOutlet]="about" />
          @for (act of who.actions; track act.text) {
            <div class="with-buttons">
              <button type="button" (click)="$event.stopPropagation(); act.run()"><ion-icon [name]="act.icon" aria-hidden="true" />{{ act.text }}</button>
            </div>
          }
        </div>
      } @else {
        <ion-label><ng-container [ngTemplateOutlet]="about" /></ion-label>
      }
      @for (act of who.signs; track act.icon) {
        <button slot="end" type="button" class="icon-button" [attr.aria-label]="act.text" (click)="$event.stopPropagation(); act.run()">
          <ion-icon [name]="act.icon" [color]="act.color" aria-hidden="true" />
        </button>
      }
    </ion-item>
    <ng-template #about>
      <h3 [class.own]="who.isOwn" [attr.aria-level]="level()">
        @if (answer() && hasButtons()) {
          <button type="button"><app-address [text]="who.name" /></button>
        } @else {
          <app-address [text]="who.name" />
        }
        @if (who.badge) {
          &ngsp;<ion-badge color="light">{{ who.badge }}</ion-badge>
        }
      </h3>
      @for (note of who.notes; track note.text) {
        <p [class]="note.state">{{ note.text }}</p>
      }
    </ng-template>
  `,
  styles: `
    :host {
      display: contents;
    }
    .own {
      font-weight: 700;
    }
  `,
  imports: [AddressComponent, IonBadge, IonIcon, IonItem, IonLabel, NgTemplateOutlet],
})
export class PersonRowComponent {
  readonly person = input.required<Person>();
  readonly last = input(false, { transform: booleanAttribute });
  /** Of the name's heading: 2 below the page's title, 3 below that of a section. */
  readonly level = input<2 | 3>(3);
  /** Something runs for this person. */
  readonly busy = input(false);

  protected readonly answer = computed(() => this.person().open ?? this.person().tell);
  /** No button can stand in another one: then the name is the button, not the row. */
  protected readonly hasButtons = computed(() => !!this.person().actions?.length || !!this.person().signs?.length);

  protected readonly missing = signal('');
  protected readonly picture = computed(() => {
    const { picture } = this.person();
    return picture === this.missing() ? undefined : picture;
  });
  protected readonly initials = computed(() =>
    this.person()
      .name.split(/\s+/)
      .map(word => [...word][0] ?? '')
      .slice(0, 2)
      .join('')
      .toUpperCase(),
  );
}
