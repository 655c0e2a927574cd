import type { Modals } from '#core/modals';
import type { TextKey } from '#core/translate.service';
import type { DahuaDevice } from '#panel/dahua/camera-records';
import type { IconName } from '#ui/icons';

const FULL = { cssClass: 'fullSizeModal' };

interface Screen {
  text: TextKey;
  icon: IconName;
}
/** What opens over the details of a camera. */
export type DeviceScreen = Screen &
  (
    | { of: 'channel'; open(modals: Modals, inputs: { device: DahuaDevice; channelId: string }): Promise<unknown> }
    /** "camera": not for a single channel of several. */
    | { of: 'camera' | 'any'; open(modals: Modals, inputs: { device: DahuaDevice }): Promise<unknown> }
  );

export const ALARMS: DeviceScreen = {
  text: 'DAHUA_DEVICE_ALARMS',
  icon: 'notifications',
  of: 'channel',
  open: async (modals, inputs) => modals.open((await import('./device-alarms.component.ts')).DeviceAlarmsComponent, inputs, FULL),
};

/** One card for each group. Each screen is loaded when it is opened. */
export const DEVICE_SCREENS: readonly (readonly DeviceScreen[])[] = [
  [
    ALARMS,
    {
      text: 'NOTIFICATIONS',
      icon: 'phone-portrait',
      of: 'any',
      open: async (modals, inputs) => modals.open((await import('./device-notification.component.ts')).DeviceNotificationComponent, inputs, FULL),
    },
  ],
];
