import type { AccountRecord, InvitationRecord, SystemRecord, SystemUserEntry } from '#core/records/records';
import type { TextKey } from '#core/texts/translate.service';

/** What an open invitation of the signed-in user is about. */
export interface Invited {
  user: AccountRecord;
  invitation: InvitationRecord;
  system: SystemRecord;
  /** The user's own entry in the system. */
  entry: SystemUserEntry;
}

/** The user has named the panel, and is signed in to the vendor's cloud, except at an old PowerManage server, which knows no users. */
export interface Prepared {
  panelName: string;
  /** Lets the user in at the vendor, unless `prepare` has done that: as for a hub. Succeeds again when an earlier try got so far. */
  link(): Promise<Linked>;
}

export interface Linked {
  /** Goes into the user's entry in the system, like a new user code. */
  fields?: Partial<SystemUserEntry>;
  /** The vendor's cloud had let the user in before. Only told for Crow panels. */
  wasIn?: boolean;
}

/** What joining a system takes at its vendor. */
export interface VendorJoining {
  /** Undefined when the user gave up. */
  prepare(invited: Invited): Promise<Prepared | undefined>;
}

/** Why somebody can't join, in words for them. */
export class JoinFailure extends Error {
  override readonly name = 'JoinFailure';
  readonly text: TextKey;
  readonly duration: number;
  /** Stands behind the text, like an address. */
  readonly detail: string;

  constructor(text: TextKey, duration: number, { detail = '', cause }: { detail?: string; cause?: unknown } = {}) {
    super(text, { cause });
    this.text = text;
    this.duration = duration;
    this.detail = detail;
  }
}
