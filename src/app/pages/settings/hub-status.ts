import type { TextKey } from '#core/texts/translate.service';
import { either, measured, type Status, type StatusRow } from '#ui/states/status-row';
import type { AjaxHub } from '#panel/hub/hub-records';

const TYPES: Partial<Record<string, string>> = { HUB: 'Hub', HUB_PLUS: 'Hub Plus', HUB_2: 'Hub 2', HUB_2_PLUS: 'Hub 2 Plus' };
const LEVELS = ['WEAK', 'NORMAL', 'STRONG'];

type StatusOf = StatusRow<AjaxHub>['status'];

const says =
  (isGood: (value: unknown) => boolean, good: TextKey, bad: TextKey, isWrong = true): StatusOf =>
  (value, tp): Status => ({ text: tp.transform(isGood(value) ? good : bad), isWrong: isWrong && !isGood(value) });

const signalOf: StatusOf = (value, tp) => {
  const level = (value as { signalLevel?: string | null } | null)?.signalLevel;
  if (!level) return { text: tp.transform('NO_DATA') };
  if (level === 'NO_SIGNAL') return { text: tp.transform('NO_SIGNAL') };
  const bars = LEVELS.indexOf(level) + 1;
  return { text: bars ? tp.word(level) : '', ...(bars && { bars }) };
};
/** A hub may tell no level: it has Wi-Fi all the same. Null means that it has none. */
const hasWifi = (wifi: unknown) => !!wifi && !['NO_SIGNAL', null].includes((wifi as { signalLevel?: string | null }).signalLevel as string | null);
const hasNetwork = (gsm: unknown) => !['UNKNOWN', null, undefined].includes((gsm as { networkStatus?: string } | null)?.networkStatus);
const channels = (value: unknown) => (value ?? []) as string[];

/** How a hub is. Its name and connection stand above. */
export const HUB_STATUS: readonly StatusRow<AjaxHub>[] = [
  { key: 'hubSubtype', label: 'HUB_TYPE', icon: 'hardware-chip-outline', status: type => ({ text: TYPES[String(type)] ?? '' }) },
  { key: 'wifi', label: () => 'Wi-Fi', icon: 'wifi-outline', status: says(hasWifi, 'CONNECTED', 'NOT_CONNECTED') },
  { key: 'wifi', label: 'WIFI_SIGNAL_STRENGTH', icon: 'wifi-outline', status: signalOf },
  {
    key: 'battery',
    label: 'BATTERY_CHARGE',
    icon: 'battery-full-outline',
    status: (battery, tp) => measured('%')((battery as AjaxHub['battery'])?.chargeLevelPercentage ?? null, tp),
  },
  { key: 'tampered', label: 'LID', icon: 'build-outline', status: either('OPEN', 'CLOSED', true) },
  { key: 'externallyPowered', label: 'EXT_POWER', icon: 'power-outline', status: says(value => value === true, 'CONNECTED', 'NOT_CONNECTED', false) },
  { key: 'gsm', label: 'CELLULAR_DATA', icon: 'cellular-outline', status: says(hasNetwork, 'CONNECTED', 'NOT_CONNECTED') },
  { key: 'gsm', label: 'CELLULAR_SIGNAL_STRENGTH', icon: 'cellular-outline', status: signalOf },
];

/** These rows stand below the hub's SIM cards. */
export const HUB_NETWORK: readonly StatusRow<AjaxHub>[] = [
  {
    key: 'activeChannels',
    label: 'ETHERNET',
    icon: 'git-network-outline',
    status: says(value => channels(value).includes('ETHERNET'), 'CONNECTED', 'NOT_CONNECTED', false),
  },
  {
    key: 'noiseLevel',
    label: tp => `${tp.transform('AVERAGE_NOISE')} (dBm)`,
    icon: 'pulse-outline',
    status: (value, tp) => {
      const noise = value as Record<string, unknown> | null;
      if (noise?.['high'] === true) return { text: tp.transform('NOISE_LEVEL_HIGH'), isWrong: true };
      return { text: ['avgValueDataChannel', 'avgValueChannel1', 'avgValueChannel2'].map(channel => noise?.[channel] ?? '-').join(' / ') };
    },
  },
];
