import { panelPath } from '#core/accounts/panel-key';
import type { PanelType } from '#core/records/stored-values';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';
import type { NavItem } from '#panel/panel-menu';

interface Entry {
  id: string;
  label: TextKey | Record<PanelType, TextKey>;
  icon: IconName | '';
  /** Whose panels have the entry; missing: all. Empty: it is hidden until `enableNavItem` shows it. */
  vendors?: PanelType[];
}

const ENTRIES: readonly Entry[] = [
  { id: 'control', label: 'CONTROL', icon: 'business' },
  { id: 'events', label: 'EVENTS', icon: 'list' },
  { id: 'camera', label: 'CAMERAS', icon: 'camera', vendors: ['crow', 'tyco'] },
  { id: 'zones', label: { crow: 'ZONES', tyco: 'DEVICES', ajax: 'DEVICES' }, icon: 'browsers' },
  { id: 'rooms', label: 'ROOMS', icon: 'apps', vendors: ['ajax'] },
  { id: 'groups', label: 'GROUPS', icon: 'grid', vendors: ['ajax'] },
  { id: 'sensors', label: 'SENSORS', icon: 'pulse', vendors: ['crow', 'tyco'] },
  { id: 'outputs', label: 'OUTPUTS', icon: 'power', vendors: ['crow'] },
  { id: 'keypads', label: 'KEYPADS', icon: 'keypad', vendors: ['crow', 'ajax'] },
  { id: 'users', label: 'USERS', icon: 'people' },
  { id: 'troubles', label: 'TROUBLES', icon: 'warning', vendors: ['crow', 'tyco'] },
  { id: 'alarms', label: 'ALARMS', icon: 'alert-circle', vendors: ['tyco'] },
  { id: 'options', label: 'OPTIONS', icon: 'options' },
  { id: 'messages', label: 'MESSAGES', icon: 'mail', vendors: [] },
  { id: 'zadazo-ra-zeru', label: 'FOLLOW_ME_HOME', icon: 'locate' },
  { id: 'dahua-devices', label: 'DAHUA_PLAYER', icon: 'videocam' },
  { id: 'imou-devices', label: 'IMOU_DEVICES', icon: 'videocam-outline' },
  { id: 'zwave', label: 'Z-Wave', icon: 'logo-rss' },
  { id: 'nexa', label: 'NEXA', icon: 'bulb', vendors: ['crow', 'ajax'] },
  { id: 'switch-panel', label: 'SWITCH_PANEL', icon: 'copy' },
  { id: 'profile', label: 'PROFILE', icon: 'person', vendors: [] },
  { id: '', label: '', icon: '' },
  { id: 'logout', label: 'LOGOUT', icon: 'log-out' },
];

/** The side menu as it starts for a vendor. */
export function menuEntries(key: string, type: PanelType, translate: (text: TextKey) => string): NavItem[] {
  return ENTRIES.map(({ id, label, icon, vendors }) => ({
    id,
    label: translate(typeof label === 'string' ? label : label[type]),
    icon,
    url: id === 'switch-panel' ? '/start-panel' : panelPath(key, id),
    hidden: !!vendors && !vendors.includes(type),
    disabled: !id,
  }));
}

/** Id of the entry whose page, or a page below it, an address shows. */
export const entryOf = (address: string): string | undefined => /^\/main\/[^/]+\/([^/?#]+)/.exec(address)?.[1]?.toLowerCase();
