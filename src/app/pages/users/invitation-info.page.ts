import { Component, computed, inject, input, type OnInit } from '@angular/core';
import type { InvitationRecord } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { ownModal } from '#core/screen/modals';
import { shownTime } from '#core/texts/shown-time';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { ModalFrameComponent } from '#ui/frames/modal-frame.component';
import { QrCodeComponent } from '#ui/pictures/qr-code.component';
import { AddressComponent } from '#ui/states/address.component';

/** An invitation to hand over in person. Its PIN and its code must not get into the log. */
@Component({
  selector: 'app-invitation-info',
  template: `
    <app-modal-frame [heading]="(mac().toUpperCase() + ' ' + ('INVITATION' | tp)).trim()">
      <div class="page-body">
        <div class="spotlight">
          <p>{{ 'SHOW_INF_INFO' | tp }}</p>
          <app-qr-code level="L" [text]="invitation().token" />
          <h2 class="caps">{{ 'PIN_CODE' | tp }}</h2>
          <strong>{{ invitation().pin }}</strong>
        </div>
        <dl class="facts">
          <div>
            <dt>{{ 'SENT_TO' | tp }}</dt>
            <dd><app-address [text]="invitation().email" /></dd>
          </div>
          <div>
            <dt>{{ 'SENDER' | tp }}</dt>
            <dd><app-address [text]="from()" /></dd>
          </div>
          <div>
            <dt>{{ 'INV_EXP_DATE' | tp }}</dt>
            <dd>{{ expired() }}</dd>
          </div>
        </dl>
      </div>
    </app-modal-frame>
  `,
  imports: [AddressComponent, ModalFrameComponent, QrCodeComponent, TranslatePipe],
})
export class InvitationInfoPage implements OnInit {
  readonly own = ownModal();
  private readonly logger = inject(LoggerService);

  readonly invitation = input.required<InvitationRecord>();
  /** Of the panel. */
  readonly mac = input('');
  /** Who shows it. */
  readonly from = input('');

  protected readonly expired = computed(() => shownTime(new Date(this.invitation().expired), 'yyyy/MM/dd HH:mm:ss'));

  ngOnInit(): void {
    const { pin: _pin, token: _token, ...inv } = this.invitation();
    void this.logger.addLogItem('INVITATION_MODAL_PIN:', { inv, mac: this.mac() });
  }
}
