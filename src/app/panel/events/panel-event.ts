import type { IconName } from '#ui/pictures/icons';

/** Something that happened at home, as lists show it. */
export interface PanelEvent {
  icon: EventIcon;
  text: string;
  created: Date;
  /** Only of what changes the arming state (PowerManage: alarms, too): who caused it, or empty. The first one belongs to the present state. */
  actor?: string;

  /** Hub: the device or the user that caused it. */
  sourceObjectId?: string;
  /** Hub: for the picture viewer. Empty while the pictures are on their way. */
  photos?: EventPhoto[];
  /** Hub: an installer asks for access; see access-requests.service.ts. */
  isAccessRequest?: true;

  /** PowerManage: cameras filmed it. With the two others it goes to the video player. */
  video?: true;
  event?: number;
  zone?: number | string;
}

export interface EventIcon {
  name: IconName;
  /** Of the theme. */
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
