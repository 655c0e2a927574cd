/**
 * The hub's events whose icon depends on what their English text says: for each kind its codes, without the "M_" that they begin with.
 * The texts themselves aren't loaded for this: a test compares them with these lines.
 */
export const HUB_EVENT_KINDS = {
  armed: '0A_21 0A_2A 0B_21 0B_2A 19_21 19_2A 22_01 22_2A 2E_21 2E_2A 43_21 43_2A',
  motion: '02_20 06_20 08_20 0D_20 0E_20 13_20 18_20',
  disarmed: '0A_20 0A_29 0B_20 0B_29 19_20 19_29 22_00 22_29 2E_20 2E_29 43_20 43_29 43_2F 43_31',
  nightOn: '0A_22 0B_22 19_22 22_02 2E_22 43_22',
  nightOff: '0A_28 0B_28 19_28 22_28 2E_28 43_28 43_32',
  reset: '03_25 09_25 21_0E',
  accessAsked: '22_0D',
  accessAllowed: '22_09',
  accessDenied: '22_0B',
  userAdded: '22_07',
  userRemoved: '22_08',
  removed: '0B_09 0C_09 1B_09 23_09 24_09 25_09 2A_09 2E_09 ABS_09',
  added: '0B_08 0C_08 1B_08 23_08 24_08 25_08 2A_08 2E_08 30_08 ABS_08',
  online: '1C_05 21_0B 46_33 ABS_05',
  offline: '1C_04 21_0A 46_32 ABS_04',
  /** Also what failed to switch off. */
  switchedOn: '12_22 1E_22 1E_24 1F_22 1F_24 21_0D',
  switchedOff: '12_23 1E_23 1F_23 21_0C',
  opened: '01_20 0F_20',
  closed: '01_21 0F_21',
  pressed: '0A_23 0B_23 0C_20 11_36 11_38 19_23 1D_36 1D_38 22_03 22_20 42_20 42_21 43_23',
} as const;

export type HubEventKind = keyof typeof HUB_EVENT_KINDS;

const KIND_OF = new Map<string, HubEventKind>(
  Object.entries(HUB_EVENT_KINDS).flatMap(([kind, codes]) => codes.split(' ').map(code => [`M_${code}`, kind as HubEventKind])),
);

export const kindOf = (eventCode: string): HubEventKind | undefined => KIND_OF.get(eventCode);
