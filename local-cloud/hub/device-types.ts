/*
 * Builds the full record of a newly linked device from a few known facts and the defaults of its
 * type. Small groups of shared fields are spread into one another and then into FIELDS, where a
 * later key replaces an earlier one, and newDevice lays the result between general defaults and
 * the caller's values. The request handlers test whether a field is present to learn what a device
 * can do, so adding or dropping one here changes behaviour too. MEASURED names the fields that
 * settings sent by an app must not overwrite.
 */
import type { Device } from './state.ts';

const detector = { alarmDelaySeconds: 0, armDelaySeconds: 0, nightModeArm: false, alwaysActive: false, sirenTriggers: [] as string[] };
const light = { indicatorLightMode: 'STANDARD', indicatorLightModeSupported: true };
/**
 * The list stands after the spreads, so it replaces the empty one from detector; in front of them,
 * ['MOTION'] would be lost.
 */
const motion = { ...detector, ...light, sensitivity: 1, sirenTriggers: ['MOTION'] };
/**
 * Whether a device takes photos or can be bound to an extender is decided by the presence of
 * photoOnDemandAvailabilityState and photosPerAlarm, not by its type.
 */
const camera = {
  ...motion,
  imageResolution: '320x240',
  photosPerAlarm: 2,
  alarmWithPhotosLimitPerArmingSession: 3,
  dataChannelSignalQuality: 'HIGH',
  dataChannelOk: true,
  photoOnDemandAvailabilityState: 'AVAILABLE',
};
/**
 * Unlike undefined, null survives the JSON round trip in newDevice, so these fields are present
 * from the start.
 */
const extraContact = { extraContactAware: false, extraContactType: null, rollerShutterSettings: null };
const contact = { ...detector, ...extraContact, reedClosed: true, reedContactAware: true, sirenTriggers: ['REED'] };
/**
 * One object serves both sides of a DualCurtainOutdoor; the JSON round trip in newDevice makes two
 * of it, so that one side can change without the other.
 */
const side = { sensorEnabled: true, antimasking: true, masked: false, alwaysActive: false, sensitivity: 1 };
const siren = {
  v2sirenVolumeLevel: 'LOUD',
  v2sirenIndicatorLightMode: 'BLINK_WHILE_ARMED',
  alarmDuration: 90,
  beepOnArmDisarm: true,
  beepOnDelay: true,
  beepVolumeLevel: 'QUIET',
  associatedGroupId: '00000000',
};
/**
 * The two passwords start as null rather than absent, because an update carries a stored password
 * over only where the field already exists.
 */
const keypad = {
  accessProfiles: ['KEYBOARD_PASSWORD', 'USER_PASSWORD'],
  starButtonFunction: 'PANIC',
  allowFastArming: false,
  blockOnMultiplePasswordFailures: true,
  timeToBlockOnMultiplePasswordFailuresMinutes: 5,
  password: null,
  forceDisarmPassword: null,
  associatedGroupId: '00000000',
  sirenTriggers: [],
};
const button = { brightness: 'LOW', falsePressFilter: 'LONG_PUSH', sirenTriggers: ['SECURITY_BUTTON'] };
/** Runs on the mains. */
const electric = { batteryChargeLevelPercentage: undefined, switchState: ['SWITCHED_OFF'], voltageVolts: 231, voltageProtectionEnabled: true };

/** What a device of each type reports and can be set to. */
const FIELDS: Record<string, Record<string, unknown>> = {
  MotionProtect: { ...motion, petImmunity: true },
  MotionProtectCurtain: { ...motion, antimasking: true },
  MotionCamPhod: { ...camera, petImmunity: true },
  MotionCamOutdoorPhod: { ...camera, imageResolution: '320x176', antimasking: true, sirenTriggers: ['MOTION', 'ANTIMASKING'] },
  DualCurtainOutdoor: { ...detector, leftSensorDetails: side, rightSensorDetails: side, sirenTriggers: ['MOTION_LEFT', 'MOTION_RIGHT'] },
  DoorProtect: contact,
  DoorProtectPlus: {
    ...contact,
    shockSensorAware: true,
    shockSensorSensitivity: 4,
    ignoreSimpleImpact: true,
    accelerometerAware: false,
    accelerometerTiltDegrees: 10,
    accelerometerTiltAlarmDelaySeconds: 5,
  },
  GlassProtect: { ...detector, ...light, ...extraContact, sensitivity: 1, sirenTriggers: ['GLASS'] },
  CombiProtect: {
    ...detector,
    motionSensorAware: true,
    motionSensorAlwaysActive: false,
    motionSensitivity: 1,
    glassBreakSensorAware: true,
    glassBreakSensorAlwaysActive: false,
    glassBreakSensitivity: 1,
    sirenTriggers: ['MOTION', 'GLASS'],
  },
  FireProtectPlus: {
    smokeAlarmDetected: false,
    smokeCameraDusty: false,
    coAlarmDetected: false,
    highTemperatureDiffDetected: false,
    temperatureAlarmDetected: false,
    highTemperatureAlarmsEnabled: true,
    temperatureDiffDetectionEnabled: true,
    coAlarmsEnabled: true,
    alwaysActive: true,
    sirenTriggers: ['SMOKE', 'TEMPERATURE', 'CO'],
  },
  LeaksProtect: { leakDetected: false, alwaysActive: true, sirenTriggers: [] },
  HomeSiren: siren,
  StreetSiren: { ...siren, alertIfMoved: true, externallyPowered: true },
  Keypad: keypad,
  KeypadPlus: { ...keypad, nfcMode: 'ENABLED', brightnessLevel: 3, volumeLevel: 6 },
  Button: { ...button, buttonMode: 'PANIC_BUTTON', customAlarmType: 'PANIC' },
  SpaceControl: { ...button, temperature: undefined },
  Socket: {
    ...electric,
    currentMilliAmpers: 0,
    currentProtectionEnabled: true,
    powerConsumedWattsPerHour: 0,
    indicationEnabled: true,
    indicationBrightness: 'MAX',
  },
  Relay: { ...electric, lockupRelayMode: 'BISTABLE', contactNormalState: 'NO' },
  LightDimmer: { ...electric, ledBrightnessLevel: 4, brightnessLevel: 3 },
  RangeExtender: { externallyPowered: true, cmsDeviceIndex: 0, associatedGroupId: '00000000' },
};

/**
 * Five facts must be given; any other field may be added to override a default, as linking does
 * with the state WAIT_REGISTRATION.
 */
type Basics = Pick<Device, 'id' | 'deviceName' | 'deviceType' | 'roomId' | 'groupId'> & Partial<Device>;

/**
 * Later spreads win: general defaults, then those of the type, then the caller's values. For a
 * Socket, batteryChargeLevelPercentage starts at 100, becomes undefined through electric, and is
 * then dropped by JSON. A type that FIELDS does not know gets the general defaults alone. The
 * clone keeps devices from sharing lists with the tables above.
 */
export function newDevice(basics: Basics): Device {
  const device: Device = {
    color: 'WHITE',
    online: true,
    state: 'ACTIVE',
    signalLevel: 'STRONG',
    tampered: false,
    issuesCount: 0,
    bypassState: [],
    batteryChargeLevelPercentage: 100,
    temperature: 21,
    assignedExtender: 0,
    ...structuredClone(FIELDS[basics.deviceType] ?? {}),
    ...basics,
  };
  // A field that is there shows a row in the apps, so what the type lacks must be absent.
  return JSON.parse(JSON.stringify(device)) as Device;
}

/** What the device measures. Apps send it back with the settings, by then out of date. */
export const MEASURED = [
  'online',
  'state',
  'signalLevel',
  'tampered',
  'issuesCount',
  'batteryChargeLevelPercentage',
  'temperature',
  'assignedExtender',
  'cmsDeviceIndex',
  'switchState',
  'reedClosed',
  'smokeAlarmDetected',
  'smokeCameraDusty',
  'coAlarmDetected',
  'highTemperatureDiffDetected',
  'temperatureAlarmDetected',
  'leakDetected',
  'externallyPowered',
  'voltageVolts',
  'currentMilliAmpers',
  'powerConsumedWattsPerHour',
  'dataChannelSignalQuality',
  'dataChannelOk',
];
