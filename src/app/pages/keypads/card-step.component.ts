import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { DevicePictureComponent } from '#ui/pictures/device-picture.component';
import { hubPicture } from '#ui/pictures/device-pictures';
import { TIME, type CardOperation } from './card-operation.ts';

/** What the person at the keypad has to do now. */
@Component({
  selector: 'app-card-step',
  template: `
    @let work = operation();
    <div class="spotlight" aria-live="polite">
      @switch (work.step()) {
        @case ('starting') {
          <ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" />
        }
        @case ('keypad') {
          <app-device-picture style="--picture-size: 168px" [address]="keypad" />
          <h2>{{ (isCard() ? 'ACTIVATE_WITH_CARD' : 'ACTIVATE_WITH_TAG') | tp }}</h2>
          <p>{{ 'THEN_PRESS_DISARM' | tp }} <ion-icon name="lock-open" color="success" aria-hidden="true" /> {{ 'BUTTON' | tp }}.</p>
          <ng-content />
        }
        @case ('card') {
          <app-device-picture style="--picture-size: 168px" [address]="picture()" />
          <h2>{{ (isCard() ? 'BRING_CARD_TO_KP' : 'BRING_TAG_TO_KP') | tp }}</h2>
          <div class="time-left" role="timer" aria-live="off" [style.--left]="work.timeLeft() / time">
            <b>{{ work.timeLeft() }}</b>s {{ 'LEFT' | tp }}
          </div>
        }
        @case ('done') {
          <span class="row-icon is-disarmed"><ion-icon name="checkmark" aria-hidden="true" /></span>
          <h2>{{ (isCard() ? 'CARD' : 'TAG') | tp }} {{ (done() | tp).toLowerCase() }}</h2>
          @if (done() === 'RESETED_SUCC') {
            <p>{{ 'TRY_ADDING' | tp }}</p>
          }
        }
        @case ('failed') {
          <span class="row-icon is-armed"><ion-icon name="alert" aria-hidden="true" /></span>
          <h2>{{ 'ERROR' | tp }}</h2>
          <p>{{ work.failure() }}</p>
        }
      }
    </div>
  `,
  styles: `
    p ion-icon {
      font-size: 20px;
      vertical-align: -3px;
    }
  `,
  imports: [DevicePictureComponent, IonIcon, IonSpinner, TranslatePipe],
})
export class CardStepComponent {
  readonly operation = input.required<CardOperation>();
  /** "CARD" or "TAG" */
  readonly cardType = input.required<string>();
  readonly color = input<string | null>('WHITE');
  /** What to say when the operation is done. */
  readonly done = input.required<TextKey & ('ADDED_SUCC' | 'REMOVED_SUCC' | 'RESETED_SUCC')>();

  protected readonly time = TIME;
  protected readonly keypad = hubPicture('KeypadPlus', 'WHITE');
  protected readonly isCard = computed(() => isCard(this.cardType()));
  protected readonly picture = computed(() => cardPicture(this.cardType(), this.color()));
}

export const isCard = (cardType: string): boolean => cardType.toUpperCase() === 'CARD';
export const cardPicture = (cardType: string, color: string | null | undefined): string => hubPicture(isCard(cardType) ? 'Pass' : 'Tag', color);
