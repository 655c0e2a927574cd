import * as z from 'zod/mini';
import {
  CallNumbers,
  CameraStorage,
  CameraTimeZone,
  ChannelInformation,
  CloudRecording,
  DahuaAlarmMessage,
  DeviceBeforeBind,
  DevicePage,
  FirmwareVersions,
  FormatResult,
  FoundCamera,
  MemoryCard,
  NewSnapshot,
  OnlineState,
  PairingGuide,
  PowerInfo,
  QrInformation,
  RecordPlan,
  SeenNetworks,
  SubAccount,
  SubAccountPage,
  UpgradeProgress,
  WifiAround,
  type CameraPolicy,
} from './camera-records.ts';

/** Whose token a call carries: the app's own, or that of the panel's account. */
export type Holder = 'admin' | 'subAccount';

/** Every argument by its name. The platform gets them under these names, the phone's plugin in the order of an operation's `takes`. */
interface Arguments {
  account: string;
  areaIndex: unknown;
  bssid: string;
  callbackFlag: string;
  callbackUrl: string;
  camera: object;
  beginSunTime: string | null;
  beginTime: string;
  /** Null: the camera itself. */
  channelId: string | null;
  code: string;
  count: number | null;
  deviceCloudId: string | null;
  deviceCodeModel: string | null;
  deviceId: string;
  deviceIds: string;
  deviceModelName: string | null;
  enable: boolean;
  endSunTime: string | null;
  endTime: string;
  flag: boolean;
  indexId: string;
  isCall: boolean;
  name: string;
  ncCode: string | null;
  needsInit: boolean;
  newPwd: string;
  nextAlarmId: string | null;
  oldPwd: string;
  openid: string;
  pageNo: number;
  pageSize: number;
  password: string;
  policy: CameraPolicy;
  isSafetyCode: boolean;
  rules: readonly unknown[];
  ssid: string;
  status: string;
  strategyId: unknown;
  text: string;
  timeZone: unknown;
}
type Argument = keyof Arguments;
type Values<Names extends readonly Argument[]> = { -readonly [Index in keyof Names]: Arguments[Names[Index]] };

/** How an answer is read: as JSON by a schema, as text, or not at all. "loose": as JSON if it is JSON, else as text. */
type Reply = z.ZodMiniType | 'text' | 'nothing' | 'loose';
type ValueOf<Kind> = Kind extends z.ZodMiniType ? z.output<Kind> : Kind extends 'nothing' ? void : Kind extends 'text' ? string : unknown;

interface Details {
  /** Its name at the platform, where that differs. */
  method?: string;
  /** The token in browsers, where that differs. */
  webToken?: Holder;
  /** The platform's order of the arguments, where that differs. */
  sends?: readonly Argument[];
  /** What the platform always gets besides the arguments. */
  fixed?: Readonly<Record<string, string>>;
}
export interface Operation<Names extends readonly Argument[] = readonly Argument[], Kind extends Reply = Reply> extends Details {
  takes: Names;
  reply: Kind;
  token?: Holder;
  isForPhones?: true;
}

/** An operation of the platform. */
function cloud<const Names extends readonly Argument[], Kind extends Reply>(
  token: Holder,
  takes: Names,
  reply: Kind,
  details?: Details,
): Operation<Names, Kind> {
  return { token, takes, reply, ...details };
}

/** An operation that only the phone's plugin can do. */
function phone<const Names extends readonly Argument[], Kind extends Reply>(takes: Names, reply: Kind, token?: Holder): Operation<Names, Kind> {
  return { takes, reply, isForPhones: true, ...(token && { token }) };
}

export const OPERATIONS = {
  // ── Accounts ──
  createSubAccount: cloud('admin', ['account'], SubAccount),
  getOpenIdByAccount: cloud('admin', ['account'], SubAccount),
  listSubAccount: cloud('admin', ['pageNo', 'pageSize'], SubAccountPage),
  listSubAccountDevice: cloud('admin', ['openid', 'pageNo', 'pageSize'], DevicePage),
  subAccountDeviceList: cloud('subAccount', ['pageNo', 'pageSize'], DevicePage),
  getDevicesList: phone(['openid', 'pageNo', 'pageSize'], DevicePage, 'admin'),
  deleteSubAccount: cloud('admin', ['openid'], 'nothing'),
  addDeviceToSubAccount: cloud('admin', ['openid', 'policy'], 'nothing', { method: 'addPolicy' }),

  // ── A new camera ──
  parseQRcode: phone(['text'], QrInformation),
  deviceInfoBeforeBind: cloud('admin', ['deviceId', 'deviceCodeModel', 'deviceModelName', 'ncCode'], DeviceBeforeBind, { method: 'unBindDeviceInfo' }),
  userDeviceBind: cloud('admin', ['deviceId', 'code'], 'nothing', { method: 'bindDevice' }),
  deviceLeadingInfo: cloud('admin', ['deviceModelName'], PairingGuide, { method: 'deviceAddingProcessGuideInfoGet' }),
  unbindDevice: cloud('admin', ['deviceId'], 'text', { method: 'unBindDevice' }),

  // ── Its network ──
  startSearchService: phone([], 'nothing'),
  stopSearchService: phone([], 'nothing'),
  getDeviceNetInfo: phone(['deviceId'], z.nullable(FoundCamera)),
  startDevInitByIp: phone(['deviceId', 'password'], 'text'),
  checkWifi: phone([], 'text'),
  startSmartConfig: phone(['deviceId', 'ssid', 'password'], 'text'),
  stopSmartConfig: phone([], 'text'),
  getWifiListSoftAp: phone(['password', 'needsInit'], SeenNetworks),
  connectDeviceToWifi: phone(['ssid', 'password', 'deviceId', 'code', 'isSafetyCode'], 'loose'),
  connectPhoneToWifi: phone(['ssid', 'password'], 'loose'),

  // ── Pictures ──
  getSnapShot: phone(['camera', 'channelId'], 'text'),
  openDevicePlay: phone(['camera', 'channelId', 'flag', 'isCall'], 'text'),
  openDeviceDetail: phone(['camera'], 'text'),
  setDeviceSnap: cloud('subAccount', ['deviceId', 'channelId'], NewSnapshot),

  // ── Settings ──
  modifyDeviceName: cloud('subAccount', ['deviceId', 'channelId', 'name'], 'text'),
  bindDeviceChannelInfo: cloud('admin', ['deviceId', 'channelId'], ChannelInformation),
  modifyDeviceAlarmStatus: cloud('subAccount', ['deviceId', 'channelId', 'enable'], 'text'),
  deviceVersionList: cloud('subAccount', ['deviceIds'], FirmwareVersions),
  upgradeProcessDevice: cloud('admin', ['deviceId'], UpgradeProgress),
  upgradeDevice: cloud('subAccount', ['deviceId'], 'text'),
  restartDevice: cloud('admin', ['deviceId'], 'text'),
  modifyDevicePwd: cloud('admin', ['deviceId', 'oldPwd', 'newPwd'], 'text'),
  wifiAround: cloud('subAccount', ['deviceId'], WifiAround),
  controlDeviceWifi: cloud('subAccount', ['deviceId', 'ssid', 'bssid', 'password'], 'text'),
  timeZoneQueryByDay: cloud('subAccount', ['deviceId'], CameraTimeZone),
  timeZoneConfigByDay: cloud('subAccount', ['deviceId', 'areaIndex', 'timeZone', 'beginSunTime', 'endSunTime'], 'loose'),

  // ── Recordings ──
  deviceSdcardStatus: cloud('subAccount', ['deviceId'], MemoryCard),
  deviceStorage: cloud('subAccount', ['deviceId'], CameraStorage),
  recoverSDCard: cloud('subAccount', ['deviceId'], FormatResult),
  getDeviceCloud: cloud('admin', ['deviceId', 'channelId'], CloudRecording),
  queryCloudRecordCallNum: cloud('admin', ['strategyId'], CallNumbers),
  openCloudRecord: cloud('admin', ['deviceId', 'channelId', 'strategyId', 'deviceCloudId'], 'text'),
  queryLocalRecordPlan: cloud('subAccount', ['deviceId', 'channelId'], RecordPlan),
  setLocalRecordPlanRules: cloud('subAccount', ['deviceId', 'channelId', 'rules'], 'text'),

  // ── Alarms ──
  getAlarmMessage: cloud('subAccount', ['deviceId', 'channelId', 'beginTime', 'endTime', 'count', 'nextAlarmId'], DahuaAlarmMessage),
  deleteAlarmMessage: cloud('subAccount', ['deviceId', 'indexId', 'channelId'], 'text', { sends: ['deviceId', 'channelId', 'indexId'] }),
  setMessageCallback: cloud('admin', ['status', 'callbackUrl', 'callbackFlag'], 'text'),
  getMessageCallback: cloud('admin', [], 'loose'),

  // ── State ──
  wakeUpDevice: cloud('admin', ['deviceId'], 'loose', { fixed: { url: '/device/wakeup' } }),
  deviceOnline: cloud('admin', ['deviceId'], OnlineState, { webToken: 'subAccount' }),
  getDevicePowerInfo: cloud('admin', ['deviceId'], PowerInfo, { webToken: 'subAccount' }),
} satisfies Record<string, Operation>;

export type OperationName = keyof typeof OPERATIONS;
export type Operations = {
  [Name in OperationName]: (typeof OPERATIONS)[Name] extends Operation<infer Names, infer Kind> ? (...values: Values<Names>) => Promise<ValueOf<Kind>> : never;
};
