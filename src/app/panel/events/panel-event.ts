import type { IconName } from '#ui/pictures/icons';

/** Something that happened at home, as lists show it. */
export interface PanelEvent {
  icon: EventIcon;
  text: string;
  created: Date;
  /** Who caused it, or empty when the log names nobody. Missing unless it is about arming or disarming. */
  actor?: string;

  /** Hub: the device or the user that caused it. */
  sourceObjectId?: string;
  /** Hub: for the picture viewer. Empty while the pictures are on their way. */
  photos?: EventPhoto[];
  /** Hub: an installer asks for access; see access-requests.service.ts. */
  isAccessRequest?: true;

  /** PowerManage: cameras filmed it. The video player needs the next two, too. */
  video?: true;
  event?: number;
  zone?: number | string;
}

export interface EventIcon {
  name: IconName;
  /** A colour of the theme. */
  color: 'danger' | 'warning' | 'warning2' | 'success' | 'secondary' | 'quaternary' | 'quinary' | 'dark';
}

export interface EventPhoto {
  url: string;
  created: Date;
  zone_name: string;
}

type Sharp = IconName extends infer Name ? (Name extends `${infer Plain}-sharp` ? Plain : never) : never;

/** All events have icons with sharp corners. */
export const icon = (name: Sharp, color: EventIcon['color']): EventIcon => ({ name: `${name}-sharp`, color });

export const OTHER = icon('apps', 'dark');
