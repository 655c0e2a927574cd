import { Component, computed, inject, input, type OnInit } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { load, valueOf } from '#core/load';
import type { OpenPanel } from '#core/session.service';
import { TranslatePipe } from '#core/translate.pipe';
import { SdkService } from '#sdk/sdk.service';
import { CurrentPanel } from '#panel/current-panel';
import { isLostByCrow, isLostByTyco, isLostHub } from '#panel/lost-panel';
import { OpenHub } from '#panel/open-hub';

/** Above what a cloud tells of a panel: it may be old by now, when the cloud has lost the panel. */
@Component({
  selector: 'app-lost-panel',
  template: `
    @if (isLost()) {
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
  private readonly hub = inject(OpenHub);
  private readonly sdk = inject(SdkService);

  readonly panel = input.required<OpenPanel>();
  private readonly reading = load(
    async () => {
      const panel = this.panel();
      if (panel.type === 'crow') return isLostByCrow(this.sdk, panel.crow);
      return panel.type === 'tyco' && isLostByTyco(this.sdk, panel.tyco);
    },
    { onError: error => void this.current.failed(error) },
  );
  /** A hub's page reads its record anyway. */
  protected readonly isLost = computed(() => !!valueOf(this.reading) || isLostHub(this.hub.rights.hub.value()));

  ngOnInit(): void {
    void this.reload();
  }

  reload(): Promise<void> {
    return this.reading.run();
  }
}
