/** Kinds of events that a PowerManage server tells a user about. The position is the bit in the server's number. */
const FLAGS = [
  'ALERT',
  'ALARM',
  'RESTORE',
  'SECURITY_OPEN_CLOSE',
  'CAMERA_BEING_VIEWED',
  'CAMERA_TROUBLE',
  'X10_ON_OFF',
  'X10_TROUBLE',
  'ONLINE',
  'OFFLINE',
  'NOTICE',
] as const;

export type NotificationModeFlags = Record<(typeof FLAGS)[number], boolean>;

const modeGenerator = (mode: number): NotificationModeFlags =>
  Object.fromEntries(FLAGS.map((flag, bit) => [flag, (mode & (1 << bit)) !== 0])) as NotificationModeFlags;

export const convertToMode = (flags: NotificationModeFlags): number => FLAGS.reduce((mode, flag, bit) => (flags[flag] === true ? mode | (1 << bit) : mode), 0);

/** The server's record with the flags of its modes added. */
export function convertFromMode(record: unknown): unknown {
  if (typeof record !== 'object' || record === null) return record;
  const { mode, recipient_mode: recipientMode } = record as { mode?: number; recipient_mode?: number };
  return {
    ...record,
    ...(typeof mode === 'number' && { modeData: modeGenerator(mode) }),
    ...(typeof recipientMode === 'number' && { recipient_modeData: modeGenerator(recipientMode) }),
  };
}
