// Who belongs to a system, by its record.
import type { Data } from '../backend/values.ts';

export interface Member {
  email: string;
  /** Missing until the back office has seen the member. */
  emailStatus?: 'Pending' | 'Active' | 'Cancelled';
  userSlot?: number;
}

/** As they stand there: other programs may have written anything. */
export const entriesOf = (system: Data | undefined): unknown[] => (Array.isArray(system?.['users']) ? system['users'] : []);
export const isMember = (entry: unknown): entry is Member => typeof (entry as Partial<Member> | null)?.email === 'string';
export const membersOf = (system: Data | undefined): Member[] => entriesOf(system).filter(isMember);
