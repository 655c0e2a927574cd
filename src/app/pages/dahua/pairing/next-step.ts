import type { DeviceBeforeBind, FoundCamera, PairingGuide } from '#panel/dahua/camera-records';

/** What the code on the camera says. */
export interface Label {
  serial: string;
  model: string;
  /** Also the password of the camera's own network. */
  safetyCode: string;
  networkCode: string;
}

/** What is known of a new camera. */
export interface Known {
  info: DeviceBeforeBind;
  /** Its safety code. */
  code: string;
  /** The name of the phone's network, or "null". Missing: not asked yet. */
  phoneWifi?: string;
  /** The camera as the phone sees it in its network; null: it doesn't. Missing: not asked yet. */
  found?: FoundCamera | null;
  /** The name of the camera's own network. */
  hotspot?: string;
  /** The camera was offline when it was to be bound. It may be restarting, or wait for a network. */
  isAwaited?: boolean;
}

export type Card = 'password' | 'first-password' | 'no-wifi' | 'wifi' | 'hotspot' | 'cloud' | 'not-supported' | 'failed';
type Next = { ask: 'phoneWifi' | 'found' } | { show: Card } | { bind: string } | { bound: 'me' | 'other' };

/** What comes next, and the steps to that decision: the log shows them to those who help people. */
export interface Decision {
  next: Next;
  steps: string[];
}

const SAFETY_CODE = 8;
const has = (text: string | null | undefined, word: string): boolean => !!text?.includes(word);

export const isAddedByCode = ({ info, code }: Known): boolean => code.length === SAFETY_CODE || hasSafetyCode(info);
export const hasSafetyCode = ({ ability }: DeviceBeforeBind): boolean => has(ability, 'SCCode');
export const speaks5Ghz = ({ wifiTransferMode }: DeviceBeforeBind): boolean => has(wifiTransferMode?.toUpperCase(), '5GHZ');
/** The camera has no password yet. */
export const needsPassword = ({ byInitStatus }: FoundCamera): boolean => !!(byInitStatus & 1);
/** The app can give the camera its first password. */
export const takesPassword = ({ byInitStatus }: FoundCamera): boolean => !!(byInitStatus & 2);

const show = (card: Card, ...steps: string[]): Decision => ({ next: { show: card }, steps });

/** The next step in adding a camera, by what is known of it so far. */
export function nextStep(known: Known): Decision {
  const { info, code } = known;
  if (!info.support) return show('not-supported');
  if (info.bindStatus === 'bindByMe') return { next: { bound: 'me' }, steps: ['bind by me'] };
  if (info.bindStatus === 'bindByOther') return { next: { bound: 'other' }, steps: ['bind by other'] };
  if (info.type === 'ap') return show('not-supported', 'DEVICE_NOT_SUPPORT');
  if (hasSafetyCode(info) && code.length !== SAFETY_CODE) return show('password', 'goDeviceLoginPage');
  const isKnown = !!info.deviceExist && info.deviceExist !== 'notExist';
  if (isKnown && info.status !== 'offline') return onCloud(known);
  return offCloud(known);
}

function onCloud(known: Known): Decision {
  const { status, wifiConfigMode, imeiCode, ability, devicePwd, regCode } = known.info;
  const bind: Decision = devicePwd ? { next: { bind: devicePwd }, steps: ['goDeviceBindPage'] } : show('failed', 'goDeviceBindPage');
  if (!['online', 'sleep', 'upgrading'].includes(status ?? '')) return show('failed', 'unknown status');
  if (has(wifiConfigMode, 'NBIOT')) return imeiCode ? show('not-supported', 'goIMEIInputPage') : bind;
  if (isAddedByCode(known)) return show('cloud', 'goCloudConnectPage');
  if (has(ability, 'Auth')) return devicePwd ? bind : show('password', 'goDeviceLoginPage');
  if (has(ability, 'RegCode')) return regCode ? bind : show('not-supported', 'goSecCodePage');
  return show('failed', 'no way to bind');
}

function offCloud(known: Known): Decision {
  const { info, phoneWifi, found } = known;
  const given = info.configMode || info.wifiConfigMode;
  const mode = given?.trim();
  if (known.isAwaited && !/SoftAP|SoundWave|SmartConfig/.test(mode ?? '')) return show('cloud', 'goCloudConnectPage');
  if (phoneWifi === undefined) return { next: { ask: 'phoneWifi' }, steps: ['deviceOfflineAction'] };
  if (phoneWifi === 'null') return show('no-wifi');
  if (/G10/i.test(info.deviceCodeModel ?? '')) return show('not-supported', 'Le Box is not online, please check if it is online');
  if (!info.deviceModel) return show('failed', 'error, no deviceModel');
  if (found === undefined) return { next: { ask: 'found' }, steps: ['getDeviceNetInfo'] };

  if (info.wifiConfigModeOptional) return show('not-supported', 'DEVICE_NOT_SUPPORT');
  if (!info.modelName?.trim()) return show('not-supported', 'goTypeChoosePage', 'modelName missing');
  if (given && !mode) return show('not-supported', 'goWiredwirelessPage 1');
  if (has(mode, 'SoftAP')) return found && phoneWifi !== known.hotspot ? inNetwork(known, found) : show('hotspot', 'goSoftApPage');
  if (has(mode, 'NBIOT')) return show('not-supported', info.imeiCode ? 'goNBPage' : 'goIMEIInputPage');
  if (has(mode, 'SoundWave') || has(mode, 'SmartConfig')) return found ? inNetwork(known, found) : show('wifi', 'connectToWifi');
  return show('not-supported', has(mode, 'LAN') ? 'goWiredwirelessPage 3' : has(mode, 'Location') ? 'goLocationPage' : 'goWiredwirelessPage 4');
}

/** For a camera that the phone sees, but the platform doesn't yet. */
function inNetwork(known: Known, found: FoundCamera): Decision {
  if (isAddedByCode(known) || !needsPassword(found)) return show('cloud', 'goCloudConnectPage');
  return show('first-password', 'goInitPage');
}

// ── The guide for a model ──

export interface Instruction {
  header?: string;
  picture: { name: string; address: string };
  content: string;
}

/** Which picture belongs to which text. With `content` the text is a heading, and `content` names the text below it. */
const STEPS: Readonly<Record<string, { picture: string; content?: string }>> = {
  SoftAPModeGuidingStepOneIntroduction: { picture: 'SoftAPModeGuidingStepOneImage' },
  SoftAPModeGuidingStepTwoIntroduction: { picture: 'SoftAPModeGuidingStepTwoImage' },
  SoftAPModeGuidingStepThreeIntroduction: { picture: 'SoftAPModeGuidingStepThreeImage' },
  SoftAPModeGuidingStepFourIntroduction: { picture: 'SoftAPModeGuidingStepFourImage' },
  SoftAPModeResetGuideIntroduction: { picture: 'SoftAPModeResetImage', content: 'SoftAPModeResetOperationIntroduction' },
  WifiModeConfigIntroduction: { picture: 'WifiModeGuidingLightImage' },
  WifiModeResetGuideIntroduction: { picture: 'WifiModeResetImage', content: 'WifiModeResetOperationIntroduction' },
};

/** The steps that have a picture, and the name of the camera's own network. */
export function guideOf({ introductions, images }: PairingGuide, serial: string): { instructions: Instruction[]; hotspot?: string } {
  const texts = introductions ?? [];
  const textOf = (name: string) => texts.find(({ introductionName }) => introductionName === name)?.introductionContent;
  const instructions = texts.flatMap(({ introductionName, introductionContent }) => {
    const step = STEPS[introductionName];
    const image = step && images?.find(({ imageName, imageUrl }) => imageName === step.picture && imageUrl);
    const content = step?.content ? textOf(step.content) : introductionContent;
    if (!image || !content) return [];
    return [{ content, picture: { name: image.imageName, address: image.imageUrl }, ...(step.content && { header: introductionContent }) }];
  });
  const prefix = textOf('SoftAPModeWifiName')?.split('-')[0];
  return { instructions, ...(prefix && { hotspot: `${prefix}-${serial}` }) };
}
