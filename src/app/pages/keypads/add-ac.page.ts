import { Component, DestroyRef, computed, inject, input, signal, type OnInit } from '@angular/core';
import { pause } from '#platform/pause';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { Overlays } from '#core/screen/overlays';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { OpenHub } from '#panel/hub/open-hub';
import type { CardOperation } from './card-operation.ts';
import { CardStepComponent, isCard } from './card-step.component.ts';

/** Milliseconds for which people can read that it worked, before the window closes. */
export const READING = 2000;

/** Leads somebody at a keypad through adding a card or tag. A card that is full can be reset first; after that it has to be added anew. */
@Component({
  selector: 'app-add-ac',
  template: `
    <app-modal-frame [heading]="(isResetting() ? 'RESET' : isCard() ? 'ADD_ACCESS_CARD' : 'ADD_ACCESS_TAG') | tp">
      <app-card-step [operation]="operation()" [cardType]="cardType()" [color]="color()" [done]="isResetting() ? 'RESETED_SUCC' : 'ADDED_SUCC'" />
    </app-modal-frame>
  `,
  imports: [CardStepComponent, ModalFrameComponent, TranslatePipe],
})
export class AddAcPage implements OnInit {
  readonly own = ownModal<'SUCCESS' | 'ADD_CANCELLED'>();
  private readonly hub = inject(OpenHub);
  private readonly logger = inject(LoggerService);
  private readonly overlays = inject(Overlays);
  private readonly tp = inject(TranslatePipe);

  readonly operation = input.required<CardOperation>();
  readonly cardType = input.required<string>();
  readonly color = input.required<string>();

  protected readonly isCard = computed(() => isCard(this.cardType()));
  protected readonly isResetting = signal(false);

  constructor() {
    inject(DestroyRef).onDestroy(() => void this.overlays.endQuestions());
  }

  ngOnInit(): void {
    void this.follow();
  }

  private async follow(): Promise<void> {
    const result = await this.operation().result;
    if (result === 'expired') {
      this.logger.say('OPERATION_EXP', 2500);
      await this.own.close('ADD_CANCELLED');
    } else if (result === 'done') {
      await pause(READING);
      await this.own.close(this.isResetting() ? 'ADD_CANCELLED' : 'SUCCESS');
    } else if (result === 'full') await this.offerReset();
  }

  private async offerReset(): Promise<void> {
    if (!(await this.logger.presentConfirmALert(this.tp.transform('ERROR'), this.tp.transform('RESET_INFO')))) return;
    try {
      await this.operation().start(() => this.hub.order('formatAccessCard'));
    } catch (error) {
      return this.logger.tell(error);
    }
    this.isResetting.set(true);
    await this.follow();
  }
}
