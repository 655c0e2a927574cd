import { inUnit, joined, type Wording } from '#core/texts/wording';
import type { AjaxDevice } from '#panel/hub/hub-records';
import { cardsOf, type Card } from './cards.ts';
import { isKeypad, isOutdoor, isRangeExtender, isSiren } from './device-families.ts';
import { valueAt, withValueAt } from './record-path.ts';
import { isShown, type Option, type Places, type SavedSetting, type Setting } from './setting.ts';
import { triggersOf } from './siren-triggers.ts';

const ALL_GROUPS = '00000000';
const HIGHEST_RESOLUTIONS = ['640x480', '640x352'];

const choices =
  (texts: Record<string, Wording>): (() => readonly Option[]) =>
  () =>
    Object.entries(texts);
/** Choices that are labelled with their values. */
const plain = (values: readonly (string | number)[], unit = ''): readonly Option[] => values.map(value => [`${value}`, () => `${value}${unit}`]);
const level = choices({ 0: 'LOW', 1: 'NORMAL', 2: 'HIGH' });
const isSet = (key: string) => (device: AjaxDevice) => !!device[key];
const hasOwnDelays = (device: AjaxDevice) => !isRangeExtender(device);
const hasButtonMode =
  (...modes: string[]) =>
  ({ buttonMode }: AjaxDevice) =>
    modes.includes(buttonMode as string);

const delay = (key: string, label: Wording): Setting => ({ key, kind: 'number', label, when: hasOwnDelays, min: 0, max: 120, outside: 'INTERVAL_0_120' });

const SENSORS: readonly Setting[] = [
  { key: 'sensitivity', kind: 'choice', label: 'SENSITIVITY', options: level },
  {
    key: 'imageResolution',
    kind: 'choice',
    label: 'IMG_RES',
    options: device => {
      const resolutions = isOutdoor(device) ? ['320x176', '640x352'] : ['160x120', '320x240', '640x480'];
      return plain(resolutions.filter(resolution => Number(device['photosPerAlarm']) < 4 || !HIGHEST_RESOLUTIONS.includes(resolution)));
    },
  },
  {
    key: 'photosPerAlarm',
    kind: 'choice',
    label: 'PHOTOS_ALARM',
    options: ({ imageResolution }) => {
      const counts: Option[] = [
        ['0', 'NO_PHOTO'],
        ['1', tp => `1 ${tp.transform('PHOTO')}`],
        ['2', 'SERIES_2'],
        ['3', 'SERIES_3'],
        ['4', 'SERIES_4'],
        ['5', 'SERIES_5'],
      ];
      return HIGHEST_RESOLUTIONS.includes(imageResolution as string) ? counts.slice(0, 4) : counts;
    },
  },
  {
    key: 'alarmWithPhotosLimitPerArmingSession',
    kind: 'choice',
    label: 'ALARMS_PHOTO_VERIF',
    options: () => [['0', 'ALL'], ...plain([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])],
  },
  {
    key: 'indicatorLightMode',
    kind: 'switch',
    label: 'LED_INDICATION',
    when: ({ indicatorLightModeSupported }) => indicatorLightModeSupported === true,
    read: mode => String(mode).includes('STANDARD'),
    write: isOn => (isOn ? 'STANDARD' : 'DONT_BLINK_ON_ALARM'),
  },
  { key: 'shockSensorAware', kind: 'switch', label: 'SHOCK_SENSOR' },
  {
    key: 'shockSensorSensitivity',
    kind: 'choice',
    label: joined('SHOCK_SENSOR', 'SENSITIVITY'),
    when: isSet('shockSensorAware'),
    options: choices({ 0: 'LOW', 4: 'NORMAL', 7: 'HIGH' }),
  },
  { key: 'accelerometerAware', kind: 'switch', label: 'TILT_SENSOR' },
  { key: 'accelerometerTiltDegrees', kind: 'choice', label: 'TILT_DEG', when: isSet('accelerometerAware'), options: () => plain([5, 10, 15, 20, 25], '°') },
  {
    key: 'accelerometerTiltAlarmDelaySeconds',
    kind: 'choice',
    label: inUnit('TILT_ALARM_DELAY', 'SEC'),
    when: isSet('accelerometerAware'),
    options: () => plain([1, 2, 5, 10, 30, 60]),
  },
  { key: 'ignoreSimpleImpact', kind: 'switch', label: 'IGNORE_SIMPLE_IMPACT' },
  { key: 'extraContactAware', kind: 'switch', label: 'EXT_CONTACT', also: isOn => ({ extraContactType: isOn ? 'STANDARD' : null }) },
  { key: 'antimasking', kind: 'switch', label: 'ANTIMASKING' },
  { key: 'highTemperatureAlarmsEnabled', kind: 'switch', label: 'HIGH_TEMP_ALARM' },
  {
    key: 'temperatureDiffDetectionEnabled',
    kind: 'switch',
    label: 'RAPID_TEMP_RISE_ALARM',
    when: ({ highTemperatureAlarmsEnabled }) => highTemperatureAlarmsEnabled === true,
  },
  { key: 'coAlarmsEnabled', kind: 'switch', label: 'DANGEROUS_CO' },
  { key: 'petImmunity', kind: 'switch', label: 'PET_IMMUNITY' },
  { key: 'motionSensorAware', kind: 'switch', label: 'MOTION_DETECTOR' },
  { key: 'motionSensorAlwaysActive', kind: 'switch', label: joined('MOTION_DETECTOR', 'ALWAYS_ACTIVE') },
  { key: 'motionSensitivity', kind: 'choice', label: joined('MOTION_DETECTOR', 'SENSITIVITY'), options: level },
  { key: 'glassBreakSensorAware', kind: 'switch', label: 'GB_DETECTOR' },
  { key: 'glassBreakSensorAlwaysActive', kind: 'switch', label: joined('GB_DETECTOR', 'ALWAYS_ACTIVE') },
  { key: 'glassBreakSensitivity', kind: 'choice', label: joined('GB_DETECTOR', 'SENSITIVITY'), options: level },
];

const BUTTONS_AND_SIRENS: readonly Setting[] = [
  {
    key: 'buttonMode',
    kind: 'choice',
    label: 'OPERATING_MODE',
    options: choices({ PANIC_BUTTON: 'PANIC', SMART_BUTTON: 'CONTROL', INTERCONNECT_DELAY: 'MUTE_INTER_FIRE_ALARM' }),
  },
  {
    key: 'falsePressFilter',
    kind: 'choice',
    label: 'ACCIDENTAL_PRESS_PROT',
    when: hasButtonMode('INTERCONNECT_DELAY', 'PANIC_BUTTON'),
    options: choices({ LONG_PUSH: 'LONG_PRESS', DOUBLE_CLICK: 'DOUBLE_PRESS', DISABLED: 'DISABLED' }),
  },
  {
    key: 'customAlarmType',
    kind: 'choice',
    label: 'TYPEOFEVENT',
    needs: 'falsePressFilter',
    when: hasButtonMode('PANIC_BUTTON'),
    options: choices({
      INTRUSION: 'INTRUSION',
      FIRE: 'FIRE',
      MEDICAL: 'MEDICAL_HELP',
      PANIC: 'PANIC_BUTTON',
      GAS: 'GAS_ALARM',
      MALFUNCTION: 'MALFUNCTION',
      LEAK: 'LEAKAGE',
      SERVICE_EVENT: 'CUSTOM',
    }),
    notice: { value: 'SERVICE_EVENT', header: 'CUSTOM_EVENT', text: 'CUSTOM_EVENT_INFO' },
  },
  {
    key: 'v2sirenVolumeLevel',
    kind: 'choice',
    label: 'ALARM_VOLUME',
    options: choices({ DISABLED: 'MUTED', QUIET: 'QUIET', LOUD: 'LOUD', VERY_LOUD: 'VERY_LOUD' }),
  },
  { key: 'alertIfMoved', kind: 'switch', label: 'ALERT_IF_MOVED' },
  {
    key: 'v2sirenIndicatorLightMode',
    kind: 'choice',
    label: 'LED_INDICATION',
    options: choices({ DISABLED: 'DISABLED', BLINK_WHILE_ARMED: 'BLINK_WHILE_ARMED', ALWAYS_GLOW: 'ALWAYS_GLOW' }),
  },
];

const group = (device: AjaxDevice): Setting => ({
  key: 'associatedGroupId',
  kind: 'choice',
  label: isKeypad(device) ? 'GROUP_MANAGEMENT' : 'ALARMS_GROUP_MODE',
  when: (_, { groups }) => groups.length > 0,
  options: (_, { groups }) => [...groups.map(({ id, groupName }): Option => [id, () => groupName]), [ALL_GROUPS, 'ALL']],
});

const KEYPAD: readonly Setting[] = [
  {
    key: 'accessProfiles',
    kind: 'choice',
    label: 'ACCESS_SETTINGS',
    options: choices({ KEYBOARD_PASSWORD: 'KEYPAD_CODES_ONLY', USER_PASSWORD: 'USER_CODES_ONLY', BOTH: 'KEYPAD_AND_USER_CODES' }),
    read: profiles => (Array.isArray(profiles) ? (profiles.length > 1 ? 'BOTH' : profiles[0]) : null),
    write: chosen => (chosen === 'BOTH' ? ['KEYBOARD_PASSWORD', 'USER_PASSWORD'] : [chosen]),
  },
  {
    key: 'starButtonFunction',
    kind: 'choice',
    label: 'FUNCTION_BUTTON',
    options: choices({ DISABLED: 'DISABLED', PANIC: 'ALARM', MUTE_FIRE_ALARM: 'MUTE_INTER_FIRE_ALARM' }),
  },
  { key: 'nfcMode', kind: 'switch', label: 'CARD_TAG_READING', read: mode => mode === 'ENABLED', write: isOn => (isOn ? 'ENABLED' : 'DISABLED') },
  { key: 'allowFastArming', kind: 'switch', label: 'ARM_WITHOUT_CODE' },
  { key: 'blockOnMultiplePasswordFailures', kind: 'switch', label: 'UNAUTHORIZED_AC_AUTO_LOCK' },
  {
    key: 'timeToBlockOnMultiplePasswordFailuresMinutes',
    kind: 'number',
    label: inUnit('AUTO_LOCK_TIME', 'MIN'),
    when: isSet('blockOnMultiplePasswordFailures'),
    min: 3,
    max: 180,
    outside: 'INTERVAL_3_180',
  },
  { key: 'forceDisarmPassword', kind: 'code', label: 'DURESS_CODE', when: isKeypad },
  { key: 'password', kind: 'code', label: 'KEYPAD_CODE', when: isKeypad },
];

const BEEPS: readonly Setting[] = [
  { key: 'beepOnArmDisarm', kind: 'switch', label: 'BEEP_ON_ARMING_DISARMING' },
  { key: 'beepInfo1', kind: 'remark', needs: 'deviceType', label: 'BEEP_INFO_1' },
  { key: 'beepOnDelay', kind: 'switch', label: 'BEEP_ON_DELAYS' },
  { key: 'beepInfo2', kind: 'remark', needs: 'deviceType', label: 'BEEP_INFO_2' },
  {
    key: 'beepVolumeLevel',
    kind: 'choice',
    label: 'BEEP_VOLUME',
    when: ({ beepOnArmDisarm, beepOnDelay }) => !!beepOnArmDisarm || !!beepOnDelay,
    options: choices({ QUIET: 'QUIET', LOUD: 'LOUD', VERY_LOUD: 'VERY_LOUD' }),
  },
];

/** For each side of a detector that looks two ways. */
const side = (key: string): readonly Setting[] => [
  { key: `${key}.sensorEnabled`, kind: 'switch', label: 'ACTIVE' },
  { key: `${key}.antimasking`, kind: 'switch', label: 'ANTIMASKING' },
  { key: `${key}.alwaysActive`, kind: 'switch', label: 'ALWAYS_ACTIVE' },
  { key: `${key}.sensitivity`, kind: 'choice', label: 'SENSITIVITY', options: level },
];

const ELECTRIC: readonly Setting[] = [
  { key: 'reedContactAware', kind: 'switch', label: 'PRIMARY_DETECTOR' },
  { key: 'currentProtectionEnabled', kind: 'switch', label: 'CURRENT_PROT' },
  { key: 'voltageProtectionEnabled', kind: 'switch', label: 'VOLT_PROT' },
  { key: 'voltageInfo', kind: 'remark', needs: 'voltageProtectionEnabled', label: 'VOLT_PROT_INFO' },
  { key: 'lockupRelayMode', kind: 'choice', label: 'MODE', options: choices({ BISTABLE: 'BISTABLE', IMPULSE: 'PULSE' }) },
  { key: 'contactNormalState', kind: 'choice', label: 'CONTACT_STATE', options: choices({ NO: 'NORMALLY_OPEN', NC: 'NORMALLY_CLOSED' }) },
  { key: 'indicationEnabled', kind: 'switch', label: 'LED_INDICATION' },
  { key: 'indicationBrightness', kind: 'choice', label: 'LED_BRIGHTNESS', options: choices({ MAX: 'MAX', MIN: 'LOW' }) },
  { key: 'brightness', kind: 'choice', label: 'LED_BRIGHTNESS', options: choices({ OFF: 'OFF', LOW: 'LOW', HIGH: 'MAX' }) },
  { key: 'ledBrightnessLevel', kind: 'slider', label: 'LED_BRIGHTNESS', min: 1, max: 10 },
  { key: 'brightnessLevel', kind: 'slider', label: 'BRIGHTNESS', min: 0, max: 5 },
  { key: 'volumeLevel', kind: 'slider', label: 'BUTTONS_VOLUME', min: 0, max: 15 },
  { key: 'alwaysActive', kind: 'switch', label: 'ALWAYS_ACTIVE' },
];

/** The settings that a device has, from top to bottom. */
export function settingsOf(device: AjaxDevice, places: Places): Card<Setting>[] {
  const shown = (rows: readonly Setting[]) => rows.filter(row => isShown(row, device, places));
  const sideOf = (key: string) => (key in device ? shown(side(key)) : undefined);
  return cardsOf<Setting>([
    {
      key: 'name',
      rows: shown([
        {
          key: 'roomId',
          kind: 'choice',
          label: 'ROOM_NAME',
          when: (_, { rooms }) => !!rooms,
          options: (_, { rooms = [] }) => rooms.map(({ id, roomName }): Option => [id, () => roomName]),
        },
        { key: 'deviceName', kind: 'text', label: 'DEVICE_NAME', longest: 24, outside: 'NAME_1_24_LONG' },
      ]),
    },
    {
      key: 'delays',
      isApart: true,
      rows: shown([
        delay('alarmDelaySeconds', inUnit('DELAY_ENTERING', 'SEC')),
        delay('armDelaySeconds', inUnit('DELAY_LEAVING', 'SEC')),
        { key: 'alarmDuration', kind: 'number', label: inUnit('ALARM_DURATION', 'SEC'), min: 3, max: 180, outside: 'INTERVAL_3_180' },
        { key: 'nightModeArm', kind: 'switch', label: 'ARM_NIGHT', when: hasOwnDelays },
      ]),
    },
    { key: 'sensors', isApart: true, rows: shown([...SENSORS, ...BUTTONS_AND_SIRENS, group(device), ...KEYPAD]) },
    { key: 'beeps', heading: 'BEEP_SETTINGS', rows: isSiren(device) ? shown(BEEPS) : undefined },
    { key: 'left', heading: joined('LEFT_SIDE', 'SETTINGS'), rows: sideOf('leftSensorDetails') },
    { key: 'right', heading: joined('RIGHT_SIDE', 'SETTINGS'), rows: sideOf('rightSensorDetails') },
    { key: 'electric', rows: shown(ELECTRIC) },
    { key: 'triggers', heading: 'ALERT_W_SIREN', rows: 'sirenTriggers' in device && !isKeypad(device) ? triggersOf(device) : undefined },
  ]);
}

/** The record with one setting changed. */
export function withSetting(fresh: AjaxDevice, { key, write, also }: SavedSetting, wanted: unknown): AjaxDevice {
  const changed = { ...withValueAt(fresh, key, write ? write(wanted, valueAt(fresh, key)) : wanted), ...also?.(wanted) };
  // Only a roller shutter's contact has these settings, and it may have become another kind of contact.
  return 'extraContactType' in changed && changed['extraContactType'] !== 'ROLLER_SHUTTER' ? { ...changed, rollerShutterSettings: null } : changed;
}
