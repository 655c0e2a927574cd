import type * as z from 'zod/mini';
import type * as Schemas from './help-schemas.ts';

type Read<Name extends keyof typeof Schemas> = z.output<(typeof Schemas)[Name]>;

export type ChatRoomRecord = Read<'ChatRoomRecord'>;
export type ChatMessageRecord = Read<'ChatMessageRecord'>;
export type ChatMessageType = ChatMessageRecord['type'];
export type AssistanceSessionRecord = Read<'AssistanceSessionRecord'>;
export type LocationRecord = Read<'LocationRecord'>;
export type PredefinedMessagesRecord = Read<'PredefinedMessagesRecord'>;

/** A saved place of a group. */
export interface PlaceRecord {
  id: string;
  roomId: string;
  name: string;
  icon: string;
  lat: number;
  lng: number;
}

/** Ready sentences of people who have saved none of their own. They are sent as they stand, so they aren't translated. */
export const staticPredefinedMessages = ['Thank you.', "I'm on my way!", 'I need your help!', "I'm in trouble!", 'Call the police!'];

/** A person as the groups know them. */
export interface Member {
  email: string;
  /** First and last name: others see who has seen a message by it. */
  name: string;
}
