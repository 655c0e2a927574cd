import { SETTINGS } from '#platform/settings';
import { hubPicture, NO_IMAGE, tycoPicture } from './device-pictures.ts';

it.each([
  ['DoorProtectPlus', 'DoorProtect'],
  ['MotionCamPhod', 'MotionCam'],
  ['MotionCamOutdoorPhod', 'MotionCamOutdoor'],
  ['KeypadPlus', 'kpp'],
  ['Keypad', 'kp'],
  ['KeypadCombi', 'KeypadCombi'],
  ['RangeExtenderPlus', 'Hub'],
  ['Socket', 'Socket'],
])('a hub’s %s is shown as %s', (type, name) => {
  expect(hubPicture(type, 'WHITE')).toBe(`${SETTINGS.ajaxProductImagesUrl}${name}_white@2x.png`);
  expect(hubPicture(type, undefined)).toBe(NO_IMAGE);
});

it.each([
  [{ device_type: 'CONTROL_PANEL', subtype: '' }, 'PowerMaster 360R', 'POWERMASTER_360R'],
  [{ device_type: 'GSM', subtype: 'GSM' }, '', 'Gsm'],
  [{ device_type: 'ZONE', subtype: 'CONTACT' }, '', 'CONTACT'],
  [{ device_type: 'PGM', subtype: 'OUT_PGM_1' }, '', 'PGM'],
])('%o of a PowerManage panel', (device, model, name) => {
  expect(tycoPicture(device, model)).toBe(`assets/images/devices/tyco/${name}.svg`);
});

it('a panel whose model isn’t known yet has no picture', () => expect(tycoPicture({ device_type: 'CONTROL_PANEL' }, '')).toBe(NO_IMAGE));
