// Records of the product's backend, as record-schemas.ts reads them. Only types come from there: the sign-in form loads this file.
import type * as z from 'zod/mini';
import type * as Schemas from './record-schemas.ts';

type Read<Name extends keyof typeof Schemas> = z.output<(typeof Schemas)[Name]>;

export type AccountRecord = Read<'AccountRecord'>;
export type SystemUserEntry = Read<'SystemUserEntry'>;
export type EmailStatus = NonNullable<SystemUserEntry['emailStatus']>;
export type SystemRecord = Read<'SystemRecord'>;
export type NexaAccount = Read<'NexaAccount'>;
export type InvitationRecord = Read<'InvitationRecord'>;
export type PanelPushSetting = Read<'PanelPushSetting'>;
export type CameraPushSetting = Read<'CameraPushSetting'>;
export type FcmTokenRecord = Read<'FcmTokenRecord'>;
export type CustomerRecord = Read<'CustomerRecord'>;
export type DistributorRecord = Read<'DistributorRecord'>;
export type DahuaDevicesRecord = Read<'DahuaDevicesRecord'>;
export type DahuaSnapshot = Read<'DahuaSnapshot'>;

export const emptyAccount = (): AccountRecord => ({
  uid: '',
  active: false,
  email: '',
  provider: [],
  firstname: '',
  lastname: '',
  firebasePassword: '',
  crowPassword: '',
  tycoPassword: '',
  ajaxPassword: '',
});

/** How an account signs in, as the backend names it. */
export const LoginProvider = { PASSWORD: 'password', GOOGLE: 'google.com', APPLE: 'apple.com' } as const;
export type LoginProvider = (typeof LoginProvider)[keyof typeof LoginProvider];
