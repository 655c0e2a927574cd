import type { TextKey } from '#core/texts/translate.service';
import type { AjaxDevice } from '#panel/hub/hub-records';
import { valueAt } from './record-path.ts';
import type { Setting } from './setting.ts';

/** What can start the hub's sirens: its text, and what must be switched on for it, unless it always works. */
const TRIGGERS = {
  ANTIMASKING: ['MASKING_DETECTED', 'antimasking'],
  ANTIMASKING_LEFT: ['MASKING_DETECTED_LEFT', 'leftSensorDetails.antimasking'],
  ANTIMASKING_RIGHT: ['MASKING_DETECTED_RIGHT', 'rightSensorDetails.antimasking'],
  CO: ['CO_DETECTED', 'coAlarmsEnabled'],
  EXTRA_CONTACT: ['EXT_CONTACT_IS_OPENED', 'extraContactAware'],
  GLASS: ['GLASS_BREAK_DETECTED'],
  LEAK: ['LEAK_DETECTED'],
  MOTION: ['MOTION_DETECTED'],
  MOTION_LEFT: ['MOTION_DETECTED_LEFT', 'leftSensorDetails.sensorEnabled'],
  MOTION_RIGHT: ['MOTION_DETECTED_RIGHT', 'rightSensorDetails.sensorEnabled'],
  REED: ['OPENING_DETECTED', 'reedContactAware'],
  SECURITY_BUTTON: ['BUTTON_IS_PRESSED'],
  SHOCK: ['SHOCK_DETECTED', 'shockSensorAware'],
  SMOKE: ['SMOKE_DETECTED'],
  TEMPERATURE: ['TEMP_THRESHOLD_EXCEEDED', 'highTemperatureAlarmsEnabled'],
  TEMPERATURE_DIFF: ['TEMP_DIFF', 'temperatureDiffDetectionEnabled'],
  TILT: ['TILT_DETECTED', 'accelerometerAware'],
} as const satisfies Record<string, readonly [TextKey, string?]>;
type Trigger = keyof typeof TRIGGERS;

const MASKED_MOTION: readonly Trigger[] = ['ANTIMASKING', 'MOTION'];
const FIRE: readonly Trigger[] = ['SMOKE', 'TEMPERATURE', 'TEMPERATURE_DIFF'];

/** By type, in the order in which they show. Types that aren't here have none. */
const OF_TYPES: Partial<Record<string, readonly Trigger[]>> = {
  Button: ['SECURITY_BUTTON'],
  CombiProtect: ['GLASS', 'MOTION'],
  DoorProtect: ['EXTRA_CONTACT', 'REED'],
  DoorProtectPlus: ['EXTRA_CONTACT', 'REED', 'SHOCK', 'TILT'],
  DoubleButton: ['SECURITY_BUTTON'],
  DualCurtainOutdoor: ['ANTIMASKING_LEFT', 'ANTIMASKING_RIGHT', 'MOTION_LEFT', 'MOTION_RIGHT'],
  FireProtect: FIRE,
  FireProtectPlus: ['CO', ...FIRE],
  GlassProtect: ['EXTRA_CONTACT', 'GLASS'],
  LeaksProtect: ['LEAK'],
  MotionCam: ['MOTION'],
  MotionCamOutdoor: MASKED_MOTION,
  MotionCamOutdoorPhod: MASKED_MOTION,
  MotionCamPhod: ['MOTION'],
  MotionProtect: ['MOTION'],
  MotionProtectCurtain: MASKED_MOTION,
  MotionProtectOutdoor: MASKED_MOTION,
  MotionProtectPlus: ['MOTION'],
  NoEolDetails: ['EXTRA_CONTACT'],
  OneEolDetails: ['EXTRA_CONTACT'],
  SpaceControl: ['SECURITY_BUTTON'],
  Transmitter: ['EXTRA_CONTACT'],
};

/** A CombiProtect can have one of its two detectors switched off, by these fields. */
const OF_COMBI: Partial<Record<Trigger, string>> = { MOTION: 'motionSensorAware', GLASS: 'glassBreakSensorAware' };

export function triggersOf(device: AjaxDevice): Setting[] {
  const works = (trigger: Trigger) => {
    const [, needed] = TRIGGERS[trigger] as readonly [TextKey, string?];
    const switchedOn = device.deviceType === 'CombiProtect' ? (OF_COMBI[trigger] ?? needed) : needed;
    return !switchedOn || !!valueAt(device, switchedOn);
  };
  return (OF_TYPES[device.deviceType] ?? []).filter(works).map(trigger => ({
    key: 'sirenTriggers',
    id: trigger,
    kind: 'switch',
    label: TRIGGERS[trigger][0],
    read: triggers => listed(triggers).includes(trigger),
    write: (isOn, triggers) => {
      const others = listed(triggers).filter(each => each !== trigger);
      if (!isOn) return others;
      return listed(triggers).includes(trigger) ? triggers : [...others, trigger];
    },
  }));
}

const listed = (triggers: unknown): readonly string[] => (Array.isArray(triggers) ? (triggers as string[]) : []);
