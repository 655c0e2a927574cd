import { Component, inject, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { Clipboard } from '#platform/phone/clipboard';
import { load } from '#core/reading/load';
import { LoggerService } from '#core/screen/logger.service';
import { Modals, ownModal } from '#core/screen/modals';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { CrowSettings } from './crow-settings.service.ts';

/** The numbers that a Crow panel calls in an emergency: a modal with the class "fullSizeModal". */
@Component({
  selector: 'app-emergency-phones',
  providers: [CrowSettings],
  template: `
    <app-modal-frame [heading]="'EMERGENCY_PHONES' | tp">
      <div class="page-body">
        <ion-card *appLoaded="phones; let list">
          @for (number of list; track $index) {
            <ion-item>
              <button type="button" (click)="edit($index, number)">
                <b>{{ $index + 1 }}</b>
                @if (number) {
                  <strong>{{ number }}</strong>
                } @else {
                  <span>{{ 'TAP_TO_ADD' | tp }}...</span>
                }
              </button>
              @if (number) {
                <button slot="end" type="button" class="icon-button" [attr.aria-label]="('COPY' | tp) + ': ' + number" (click)="copy(number)">
                  <ion-icon name="copy-outline" aria-hidden="true" />
                </button>
              }
            </ion-item>
          }
        </ion-card>
      </div>
    </app-modal-frame>
  `,
  styles: `
    button:not(.icon-button) {
      display: flex;
      flex: 1;
      gap: 16px;
      align-items: center;
      min-height: 56px;
      padding: 8px 0;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
    }
    strong {
      font-weight: 500;
    }
    span {
      color: var(--ion-color-medium);
    }
  `,
  imports: [IonCard, IonIcon, IonItem, LoadedDirective, ModalFrameComponent, TranslatePipe],
})
export class EmergencyPhonesPage implements OnInit {
  readonly own = ownModal();
  private readonly clipboard = inject(Clipboard);
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);
  private readonly settings = inject(CrowSettings);
  private readonly tp = inject(TranslatePipe);

  protected readonly phones = load(() => this.settings.phones());

  ngOnInit(): void {
    void this.phones.run();
  }

  protected async edit(slot: number, number: string): Promise<void> {
    const { PhoneEditPage } = await import('./phone-edit.page.ts');
    const changed = await this.modals.open(PhoneEditPage, { slot, number }, { cssClass: 'modal-45' });
    if (changed) this.phones.update(() => changed);
  }

  protected async copy(number: string): Promise<void> {
    try {
      await this.clipboard.write(number);
      this.logger.showToast(`${this.tp.transform('PHONE_COPIED_TO_CLIPBOARD')} (${number})`, 2500, 'top');
    } catch (error) {
      this.logger.tell(error);
    }
  }
}
