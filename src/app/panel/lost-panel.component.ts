import { Component, computed, effect, inject, untracked } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { pause } from '#platform/pause';
import { load, valueOf } from '#core/reading/load';
import { leavesDoubt } from '#core/texts/failure-text';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { SdkService } from '#sdk/sdk.service';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { CurrentPanel } from './current-panel.ts';
import { OpenHub } from './hub/open-hub.ts';
import { isLost, isLostHub } from './lost-panel.ts';

/** Milliseconds until a lost answer is asked for again. */
const AGAIN = 2000;

/** Stands first on pages that show what a cloud tells of the open panel: warns when the cloud has lost it, because all that may be old. */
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
export class LostPanelComponent {
  private readonly current = inject(CurrentPanel);
  private readonly hub = inject(OpenHub);
  private readonly sdk = inject(SdkService);

  private readonly reading = load(
    // It asks twice: without an answer there is no warning, and an old "locked" would look like the present.
    () => this.ask().catch(error => (leavesDoubt(error) ? pause(AGAIN).then(() => this.ask()) : Promise.reject(error))),
    { onError: error => void this.current.failed(error), renews: this.current.renews },
  );
  /** A hub's own record says it, and the page may have read that already. */
  protected readonly isLost = computed(() => {
    const hub = this.hub.rights.hub.value();
    return hub ? isLostHub(hub) : !!valueOf(this.reading);
  });

  constructor() {
    const frame = inject(PageFrameComponent, { optional: true }); // a modal has none
    effect(() => {
      frame?.pulls();
      untracked(() => void this.reading.run());
    });
  }

  private async ask(): Promise<boolean> {
    const panel = await this.current.read();
    return panel.type === 'ajax' ? isLostHub(await this.hub.hub()) : isLost(this.sdk, panel);
  }
}
