// The group in which Anna and Jonas help each other, and what they wrote there yesterday.
import type { Data } from '../backend/values.ts';
import type { Clock } from '../clock.ts';
import { ANNA, JONAS, type Person } from './home.ts';

const DAY = 24 * 3600_000;
const MINUTE = 60_000;

/** The oldest first. */
const TALK: readonly { from: Person; type?: string; message?: string }[] = [
  { from: ANNA, type: 'divider' },
  { from: JONAS, message: 'The parcel is at the neighbours.' },
  { from: ANNA, message: 'Thank you.' },
];

const nameOf = ({ firstname, lastname }: Person) => `${firstname} ${lastname}`;

export function helpOfHome(clock: Clock): Record<string, Data> {
  // Exactly 24 hours back, read from the clock once, so the group's creation and the first entry
  // of the talk fall on the same millisecond.
  const began = clock.now() - DAY;
  const created = new Date(began).toISOString();
  const group = {
    id: 'group-home',
    createdAt: created,
    createdBy: ANNA.email,
    lastUpdated: created,
    roomName: 'Home',
    participants: [ANNA.email, JONAS.email],
  };
  // The index gives both the id and the minute: the third entry becomes `talk-2`, two minutes
  // after `began`. The divider has no message and gets an empty one; entries without a type become
  // 'message'.
  const talk = TALK.map(({ from, type = 'message', message = '' }, index) => ({
    id: `talk-${index}`,
    roomId: group.id,
    timeStamp: new Date(began + index * MINUTE).toISOString(),
    senderName: nameOf(from),
    senderEmail: from.email,
    message,
    type,
    seenBy: [ANNA, JONAS].map(nameOf),
    profilePic: '',
  }));
  // One flat record of paths, such as `ChatRooms/group-home` beside `ChatMessages/talk-0`;
  // `roomId` ties the messages to the group.
  return { [`ChatRooms/${group.id}`]: group, ...Object.fromEntries(talk.map(message => [`ChatMessages/${message.id}`, message])) };
}
