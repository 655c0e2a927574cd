import type { Modals } from '#core/screen/modals';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import type { DahuaDevice } from '#panel/dahua/camera-records';

const FULL = { cssClass: 'fullSizeModal' };

interface Screen {
  text: TextKey;
  icon: IconName;
}
/** What opens over the details of a camera. */
export type DeviceScreen = Screen &
  (
    | { of: 'channel'; open(modals: Modals, inputs: { device: DahuaDevice; channelId: string }): Promise<unknown> }
    /** "camera" screens aren't for a single channel of several. */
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
  [
    {
      text: 'DAHUA_DEVICE_RECORDING_SETTINGS',
      icon: 'time',
      of: 'channel',
      open: async (modals, inputs) => modals.open((await import('./settings/device-recording.component.ts')).DeviceRecordingComponent, inputs, FULL),
    },
    {
      text: 'DAHUA_DEVICE_CLOUDSTORAGE_SETTINGS',
      icon: 'cloud',
      of: 'channel',
      open: async (modals, inputs) => modals.open((await import('./settings/device-cloudstorage.component.ts')).DeviceCloudstorageComponent, inputs, FULL),
    },
    {
      text: 'DAHUA_DEVICE_LOCALSTORAGE_SETTINGS',
      icon: 'save',
      of: 'camera',
      open: async (modals, inputs) => modals.open((await import('./settings/device-localstorage.component.ts')).DeviceLocalstorageComponent, inputs, FULL),
    },
  ],
  [
    {
      text: 'DAHUA_DEVICE_WIFI_SETTINGS',
      icon: 'wifi',
      of: 'camera',
      open: async (modals, inputs) => modals.open((await import('./settings/device-wifi.component.ts')).DeviceWifiComponent, inputs, FULL),
    },
    {
      text: 'DAHUA_DEVICE_TIMEZONE_SETTINGS',
      icon: 'globe',
      of: 'camera',
      open: async (modals, inputs) => modals.open((await import('./settings/device-timezone.component.ts')).DeviceTimezoneComponent, inputs, FULL),
    },
    {
      text: 'DAHUA_DEVICE_PASSWORD_SETTINGS',
      icon: 'key',
      of: 'camera',
      open: async (modals, inputs) => modals.open((await import('./settings/device-password.component.ts')).DevicePasswordComponent, inputs, FULL),
    },
    {
      text: 'DAHUA_DEVICE_CHECKVERSION',
      icon: 'download',
      of: 'camera',
      open: async (modals, inputs) => modals.open((await import('./settings/device-update.component.ts')).DeviceUpdateComponent, inputs, FULL),
    },
  ],
];
