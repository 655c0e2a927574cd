import { inject, type Provider } from '@angular/core';
import { Modals } from '#core/screen/modals';
import { CurrentPanel } from './current-panel.ts';
import { DahuaDevicesService } from './dahua/dahua-devices.service.ts';
import { DeviceViews } from './devices/device-views.ts';
import { AccessRequests } from './events/access-requests.service.ts';
import { AlarmVideos } from './events/alarm-videos.ts';
import { PanelEvents } from './events/panel-events.service.ts';
import { OpenHub } from './hub/open-hub.ts';
import { Outputs } from './outputs.ts';

/** The open panel's IP cameras. */
const cameras: Provider = {
  provide: DahuaDevicesService,
  useFactory: () => {
    const current = inject(CurrentPanel);
    return new DahuaDevicesService(() => current.id());
  },
};

/** The services that know the open panel: made anew for each one, and gone with its pages. Windows above the pages get the same ones. */
export const PANEL_PROVIDERS: Provider[] = [AccessRequests, AlarmVideos, cameras, CurrentPanel, DeviceViews, Modals, OpenHub, Outputs, PanelEvents];
