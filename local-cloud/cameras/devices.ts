// Names, state, alarms, and the end of a camera.
import type { Clock } from '../clock.ts';
import { homeTime } from '../home/camera-picture.ts';
import { ofApp, ofCamera, ofReachable, Refusal, type Answers } from './platform.ts';
import type { Camera, CamerasState } from './state.ts';

/** Milliseconds. */
const [WAKING, AWAKE, RESTARTING] = [6000, 180_000, 8000];

export function deviceAnswers(state: CamerasState, clock: Clock): Answers {
  const isWatched = (deviceId: string) => Object.values(state.viewers).some(viewer => viewer.deviceId === deviceId);
  const sleepLater = (deviceId: string, camera: Camera) => {
    clock.after(AWAKE, () => {
      if (isWatched(deviceId)) sleepLater(deviceId, camera);
      else if (camera.status === 'online') camera.status = 'sleep';
    });
  };

  return {
    modifyDeviceName: ofCamera(state, ({ camera, channel, params }) => {
      const name = String(params['name'] ?? '').trim();
      if (!name) throw new Refusal('DV1010', 'The name is missing');
      if (params['channelId']) channel.channelName = name;
      else camera.name = name;
    }),
    bindDeviceChannelInfo: ofApp(
      ofCamera(state, ({ deviceId, channel }) => ({
        deviceId,
        channelId: channel.channelId,
        channelName: channel.channelName,
        alarmStatus: channel.looksForMotion ? 1 : 0,
      })),
    ),
    modifyDeviceAlarmStatus: ofReachable(state, ({ channel, params }) => {
      channel.looksForMotion = params['enable'] === true;
    }),
    unBindDevice: ofApp(
      ofCamera(state, ({ camera }) => {
        [camera.boundBy, camera.accounts] = [null, []];
      }),
    ),
    restartDevice: ofApp(
      ofReachable(state, ({ camera }) => {
        camera.status = 'offline';
        clock.after(RESTARTING, () => (camera.status = 'online'));
      }),
    ),
    wakeUpDevice: ofApp(
      ofCamera(state, ({ deviceId, camera, params }) => {
        if (params['url'] !== '/device/wakeup') throw new Refusal('SN1000', 'Request format error');
        if (camera.status !== 'sleep') return;
        clock.after(WAKING, () => {
          if (camera.status === 'sleep') camera.status = 'online';
          sleepLater(deviceId, camera);
        });
      }),
    ),
    deviceOnline: ofCamera(state, ({ deviceId, camera }) => ({
      deviceId,
      onLine: camera.status === 'online' ? '1' : camera.status === 'sleep' ? '4' : '0',
      channels: camera.channels.map(({ channelId, status }) => ({ channelId, onLine: status === 'online' ? '1' : '0' })),
    })),
    getDevicePowerInfo: ofCamera(state, ({ camera }) => ({ electricitys: camera.batteries })),

    getAlarmMessage: ofCamera(state, ({ deviceId, camera, channel, params }) => {
      const [begin, end] = [String(params['beginTime']), String(params['endTime'])];
      const found = state.alarms
        .filter(alarm => alarm.deviceId === deviceId && alarm.channelId === channel.channelId)
        .map(({ time, type }) => ({
          alarmId: time * 1000,
          deviceId,
          channelId: channel.channelId,
          name: channel.channelName || camera.name,
          localDate: homeTime(time * 1000),
          time,
          type,
          picurlArray: [],
          thumbUrl: '',
          token: '',
        }))
        .filter(({ localDate }) => localDate >= begin && localDate <= end)
        .sort((a, b) => b.time - a.time)
        .slice(0, Number(params['count'] ?? 30));
      return { count: found.length, nextAlarmId: -1, alarms: found };
    }),
    deleteAlarmMessage: ofCamera(state, ({ deviceId, params }) => {
      state.alarms = state.alarms.filter(alarm => alarm.deviceId !== deviceId || String(alarm.time * 1000) !== params['indexId']);
    }),
  };
}
