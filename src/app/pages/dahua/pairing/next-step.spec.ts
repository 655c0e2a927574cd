import type { DeviceBeforeBind } from '#panel/dahua/camera-records';
import { guideOf, nextStep, type Known } from './next-step.ts';

const online: DeviceBeforeBind = { support: true, deviceExist: 'exist', status: 'online', deviceModel: 'IPC', modelName: 'IPC' } as DeviceBeforeBind;
const away = { ...online, deviceExist: 'notExist', status: 'offline' };
const atHome = { phoneWifi: 'Berg', found: null };
const seen = (byInitStatus: number) => ({ phoneWifi: 'Berg', found: { byInitStatus } });

it.each<[what: string, info: object, more: Partial<Known>, next: object]>([
  ['an unsupported one', { support: false }, {}, { show: 'not-supported' }],
  ['one of ours', { ...online, bindStatus: 'bindByMe' }, {}, { bound: 'me' }],
  ["somebody else's", { ...online, bindStatus: 'bindByOther' }, {}, { bound: 'other' }],
  ['a part of another device', { ...online, type: 'ap' }, {}, { show: 'not-supported' }],
  ['a safety code that was not read', { ...online, ability: 'WLAN,SCCode' }, { code: '1234567' }, { show: 'password' }],
  ['a safety code', { ...online, ability: 'WLAN,SCCode' }, { code: '12345678' }, { show: 'cloud' }],
  ['one that sleeps and asks for its password', { ...online, status: 'sleep', ability: 'Auth' }, {}, { show: 'password' }],
  ['a password that the platform knows', { ...online, ability: 'Auth', devicePwd: 'secret' }, {}, { bind: 'secret' }],
  ['a registration code without a password', { ...online, ability: 'RegCode', regCode: '1' }, {}, { show: 'failed' }],
  ['no registration code', { ...online, ability: 'RegCode' }, {}, { show: 'not-supported' }],
  ['a mobile one', { ...online, wifiConfigMode: 'NBIOT', imeiCode: '1' }, {}, { show: 'not-supported' }],
  ['one without a way', online, {}, { show: 'failed' }],
  ['an unknown status', { ...online, status: 'dreaming', ability: 'Auth' }, {}, { show: 'failed' }],
  ['one that is away', away, {}, { ask: 'phoneWifi' }],
  ['a phone without Wi-Fi', away, { phoneWifi: 'null' }, { show: 'no-wifi' }],
  ['a phone in the network', away, { phoneWifi: 'Berg' }, { ask: 'found' }],
  ['a box', { ...away, deviceCodeModel: 'LeG10' }, { phoneWifi: 'Berg' }, { show: 'not-supported' }],
  ['no model', { ...away, deviceModel: '' }, { phoneWifi: 'Berg' }, { show: 'failed' }],
  ['its own network', { ...away, wifiConfigMode: 'SoftAP' }, atHome, { show: 'hotspot' }],
  ['sound', { ...away, wifiConfigMode: 'SoundWave' }, atHome, { show: 'wifi' }],
  ['the mode that wins', { ...away, configMode: 'SoftAP', wifiConfigMode: 'SoundWave' }, atHome, { show: 'hotspot' }],
  ['blanks for a mode', { ...away, configMode: '  ', wifiConfigMode: 'SoundWave' }, atHome, { show: 'not-supported' }],
  ['a cable', { ...away, wifiConfigMode: 'LAN' }, atHome, { show: 'not-supported' }],
  ['one in the network without a password', { ...away, wifiConfigMode: 'SoundWave' }, seen(3), { show: 'first-password' }],
  ['one in the network with a password', { ...away, wifiConfigMode: 'SoftAP' }, seen(2), { show: 'cloud' }],
  [
    'one that the phone is still connected to',
    { ...away, wifiConfigMode: 'SoftAP' },
    { ...seen(2), phoneWifi: 'DAP-1', hotspot: 'DAP-1' },
    { show: 'hotspot' },
  ],
  ['a cable, just starting anew', { ...away, wifiConfigMode: 'LAN' }, { isAwaited: true }, { show: 'cloud' }],
  ['a mistyped password', { ...away, wifiConfigMode: 'SoftAP' }, { ...atHome, isAwaited: true }, { show: 'hotspot' }],
  ['only the low bits count', { ...away, wifiConfigMode: 'SoundWave' }, seen(257), { show: 'first-password' }],
  ['one with a safety code', { ...away, wifiConfigMode: 'SoundWave' }, { ...seen(3), code: '12345678' }, { show: 'cloud' }],
])('knows how a camera comes to its owner: %s', (_, info, more, next) => {
  expect(nextStep({ info: info as DeviceBeforeBind, code: '', ...more }).next).toEqual(next);
});

it('shows the steps of the guide that have a picture, and names the network of the camera', () => {
  const text = (introductionName: string, introductionContent: string) => ({ introductionName, introductionContent });
  const introductions = [
    text('SoftAPModeWifiName', 'DAP-XXXX'),
    text('SoftAPModeGuidingStepOneIntroduction', 'Press'),
    text('SoftAPModeGuidingStepTwoIntroduction', 'Without a picture'),
    text('SoftAPModeResetGuideIntroduction', 'Red?'),
    text('SoftAPModeResetOperationIntroduction', 'Hold'),
  ];
  const images = ['SoftAPModeGuidingStepOneImage', 'SoftAPModeResetImage'].map(imageName => ({ imageName, imageUrl: `/${imageName}` }));
  const { instructions, hotspot } = guideOf({ introductions, images }, '8K0A');
  expect(hotspot).toBe('DAP-8K0A');
  expect(instructions.map(({ header, content }) => [header, content])).toEqual([
    [undefined, 'Press'],
    ['Red?', 'Hold'],
  ]);
});
