import { Component, inject, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import * as z from 'zod/mini';
import { load } from '#core/reading/load';
import { tail } from '#sdk/address';
import { PageFrameComponent } from '#ui/frames/page-frame.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { CurrentPanel } from '#panel/current-panel';
import { OpenHub } from '#panel/hub/open-hub';

/** Tells whether a hub has cameras of its own. Its detectors' photos stand among the events. */
@Component({
  selector: 'app-hub-cameras',
  template: `
    <app-page-frame [reload]="reload">
      <ion-card *appLoaded="cameras; none: 'NO_CAMERA_ADDED'; icon: 'camera-outline'"><h2 class="card-title">Ajax cameras</h2></ion-card>
    </app-page-frame>
  `,
  imports: [IonCard, LoadedDirective, PageFrameComponent],
})
export class HubCamerasComponent implements OnInit {
  private readonly current = inject(CurrentPanel);
  private readonly hub = inject(OpenHub);

  protected readonly cameras = load(() => this.hub.read(tail`cameras`, z.array(z.unknown())), { renews: this.current.renews });
  protected readonly reload = () => this.cameras.run();

  ngOnInit(): void {
    void this.reload();
  }
}
