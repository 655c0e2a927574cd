import type { Signal } from '@angular/core';
import type { Shown } from '#core/reading/load';
import type { SystemUserEntry } from '#core/records/records';
import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';

/** Something small to tap in a row. */
export interface Act {
  icon: IconName;
  text: string;
  color?: 'danger' | 'warning';
  run(): unknown;
}

export type State = 'is-armed' | 'is-disarmed' | 'is-warning';

/** A row in a list of people, put together from what several clouds know. */
export interface Person {
  /** Also the name of the work that runs for this row. */
  key: string;
  name: string;
  isOwn?: boolean;
  /** In place of the initials. */
  picture?: string | undefined;
  icon?: IconName;
  state?: State;
  number?: number;
  /** The person's role. */
  badge?: string | undefined;
  /** Decides who may see the cameras' pictures. */
  isPrivacyManager?: boolean;
  notes?: readonly { text: string; state?: State }[];
  /** Buttons with texts, below the name. */
  actions?: readonly Act[];
  /** Buttons without texts, at the row's end. */
  signs?: readonly Act[];
  open?(): unknown;
  /** In place of `open`: a tap on the row only shows a message. */
  tell?(): unknown;
}

export interface Section {
  heading?: TextKey;
  people: Shown<readonly Person[]>;
  /** Further readings that the rows need. */
  also?: readonly Shown<unknown>[];
  none?: TextKey;
  /** In place of an empty list: what such people are for. */
  explanation?: { title: TextKey; text: TextKey };
}

/** The people who may use one vendor's panels: who they are, and what the user may do with them. */
export interface PanelPeople {
  readonly sections: Signal<readonly Section[]>;
  /** The text of the button that adds somebody; undefined when the user can't. */
  readonly addText: Signal<TextKey | undefined>;
  /** An address that was typed already goes into the form. */
  add(email?: string): Promise<void>;
  /** What removes a member of the record; undefined when the user can't. */
  removalOf(member: SystemUserEntry): (() => Promise<void>) | undefined;
  reload(): Promise<unknown>;
  /** What people should know about the list, and where it leads. */
  readonly hint?: Signal<Act | undefined>;
  /** Only hubs have them. */
  showInstallers?(isOn: boolean): void;
}
