// How the records of each collection of the backend are read. Loaded with the first one: the sign-in form needs none.
import type * as z from 'zod/mini';
import * as records from './record-schemas.ts';
import { asStored } from './stored.ts';

export { asStored };

const help = () => import('#pages/help/help-schemas');

/** A collection in a document stands as "Outer/Inner". What has no schema is checked by who reads it. */
const SCHEMAS: Record<string, () => z.ZodMiniType | Promise<z.ZodMiniType>> = {
  AssistanceSessions: async () => (await help()).AssistanceSessionRecord,
  Authentications_v2: () => records.AccountRecord,
  ChatMessages: async () => (await help()).ChatMessageRecord,
  ChatPredefinedMessages: async () => (await help()).PredefinedMessagesRecord,
  ChatRooms: async () => (await help()).ChatRoomRecord,
  Customers: () => records.CustomerRecord,
  DahuaDevices: () => records.DahuaDevicesRecord,
  DahuaSnapshots: () => records.DahuaSnapshot,
  Distributors: () => records.DistributorRecord,
  FCM_tokens: () => records.FcmTokenRecord,
  Invitations: () => records.InvitationRecord,
  Locations: async () => (await help()).LocationRecord,
  Messages: async () => (await import('#pages/messages/message-schema')).MessageRecord,
  Systems: () => records.SystemRecord,
  'ZwaveData/devices': async () => (await import('#panel/zwave/zwave-schemas')).ZwaveDeviceRecord,
  'ZwaveData/events': async () => (await import('#panel/zwave/zwave-schemas')).ZwaveEventRecord,
};

/** What reads a record of this collection. */
export async function readerOf(collection: string): Promise<(record: unknown) => unknown> {
  const names = collection.split('/').filter((_, index) => index % 2 === 0);
  const schema = await SCHEMAS[names.join('/')]?.();
  return record => (schema ? schema.parse(record) : record);
}
