// The IP cameras of the demo home.
import type { Camera } from '../cameras/state.ts';
import { FLAT, HOME } from './home.ts';

/** Of every camera. */
export const CAMERA_PASSWORD = 'Camera1234';

const BATTERY_DOORBELL = 'WLAN,MotionDetect,AlarmMD,Electric,Dormant,CallAbility,SCCode';

export const CAMERAS: Readonly<Record<string, Partial<Camera>>> = {
  '7A0C1LIV0001': {
    name: 'Living room',
    deviceModel: 'IPC-C22',
    accounts: [HOME.serial],
    safetyCode: 'L1V2R3',
    channels: [{ channelId: '0', channelName: 'Living room', status: 'online' }],
  },
  '7A0C2YRD0002': {
    name: 'Garden',
    deviceModel: 'IPC-F46',
    accounts: [HOME.serial],
    safetyCode: 'G1R2D3',
    channels: [
      { channelId: '0', channelName: 'Driveway', status: 'online', isOutside: true },
      { channelId: '1', channelName: 'Terrace', status: 'offline', isOutside: true },
    ],
  },
  '7A0C3BEL0003': {
    name: 'Front door',
    deviceModel: 'DB-61',
    accounts: [HOME.serial],
    safetyCode: 'D1R2B3',
    ability: BATTERY_DOORBELL,
    status: 'sleep',
    batteries: [{ type: 'battery', litElec: '64' }],
    channels: [{ channelId: '0', channelName: 'Front door', status: 'online', isOutside: true }],
  },
  '7A0C4FLT0004': {
    name: 'Hallway',
    deviceModel: 'IPC-C22',
    accounts: [FLAT.serial],
    safetyCode: 'H1A2L3',
    channels: [{ channelId: '0', channelName: 'Hallway', status: 'online' }],
  },
  '7A0C5FLT0005': {
    name: 'Flat door',
    deviceModel: 'DB-61',
    accounts: [FLAT.serial],
    safetyCode: 'F1L2T3',
    ability: BATTERY_DOORBELL,
    status: 'sleep',
    batteries: [{ type: 'battery', litElec: '18' }],
    channels: [{ channelId: '0', channelName: 'Flat door', status: 'online' }],
  },
};
