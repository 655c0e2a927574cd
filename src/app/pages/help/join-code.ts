import type { ChatRoomRecord, Member } from './help-records.ts';

const SERVICE = 'zadazo-ra-zeru';

/** What the code of a group says, before it is encrypted. */
export const joinCodeOf = ({ id }: ChatRoomRecord, { email }: Member): string => [id, email, SERVICE, SERVICE].join(';');
