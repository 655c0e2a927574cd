import { Component, inject, input, type OnInit } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { load } from '#core/load';
import type { OpenPanel } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { SdkService } from '#sdk/sdk.service';
import { CurrentPanel } from './current-panel.ts';
import { isLostByCrow, isLostByPowerManage } from './lost-panel.ts';

/** Above what a cloud tells of a panel: it may be old by now, when the cloud has lost the panel. */
@Component({
  selector: 'app-lost-panel',
  template: `
    @let lost = isLost.state();
    @if (lost.status === 'ready' && lost.value) {
      <p class="note is-warning" role="status">
        <ion-icon name="cloud-offline" aria-hidden="true" /><span>{{ 'PANEL_NOT_CONNECTED' | tp }}</span>
      </p>
    }
  `,
  styles: `
    p {
      margin: 12px 16px;
    }
  `,
  imports: [IonIcon, TranslatePipe],
})
export class LostPanelComponent implements OnInit {
  private readonly current = inject(CurrentPanel);
  private readonly sdk = inject(SdkService);

  readonly panel = input.required<OpenPanel>();
  protected readonly isLost = load(
    async () => {
      const panel = this.panel();
      if (panel.type === 'crow') return isLostByCrow(this.sdk, panel.crow);
      return panel.type === 'tyco' && isLostByPowerManage(this.sdk, panel.tyco);
    },
    error => void this.current.failed(error),
  );

  ngOnInit(): void {
    void this.reload();
  }

  reload(): Promise<void> {
    return this.isLost.run();
  }
}
