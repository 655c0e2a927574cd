// Names, state, alarms, and the end of a camera.
import type { Clock } from '../clock.ts';
import { homeTime } from '../home/camera-picture.ts';
import { ofApp, ofCamera, ofReachable, Refusal, type Answers } from './platform.ts';
import type { CamerasState } from './state.ts';

/** Milliseconds. */
const [WAKING, AWAKE, RESTARTING] = [6000, 180_000, 8000];

/** For some minutes, and as long as somebody watches. */
export function wake(state: CamerasState, clock: Clock, deviceId: string): void {
  const camera = state.devices[deviceId];
  // Only a sleeping camera is woken, so calling this twice starts one chain of timers, and an
  // offline camera stays offline.
  if (camera?.status !== 'sleep') return;
  camera.status = 'online';
  const sleepLater = () =>
    clock.after(AWAKE, () => {
      // With a viewer at the end of the 180 seconds, another full 180 seconds begin. Without one,
      // the camera falls asleep only if it is still online, so a restart in progress is not
      // overwritten.
      if (Object.values(state.viewers).some(viewer => viewer.deviceId === deviceId)) sleepLater();
      else if (camera.status === 'online') camera.status = 'sleep';
    });
  sleepLater();
}

export function deviceAnswers(state: CamerasState, clock: Clock): Answers {
  return {
    modifyDeviceName: ofCamera(state, ({ camera, channel, params }) => {
      // Trimmed first, so a name of blanks counts as missing.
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
      // Only the boolean true turns it on; the text 'true' turns it off.
      channel.looksForMotion = params['enable'] === true;
    }),
    unBindDevice: ofApp(
      ofCamera(state, ({ camera }) => {
        // The panels lose their rights together with the binding. bindDevice restores only
        // boundBy, so each panel then needs addPolicy again.
        [camera.boundBy, camera.accounts] = [null, []];
      }),
    ),
    restartDevice: ofApp(
      ofReachable(state, ({ camera }) => {
        // The answer goes out at once; for the next 8 seconds methods under ofReachable refuse
        // with DV1007.
        camera.status = 'offline';
        clock.after(RESTARTING, () => (camera.status = 'online'));
      }),
    ),
    wakeUpDevice: ofApp(
      ofCamera(state, ({ deviceId, camera, params }) => {
        if (params['url'] !== '/device/wakeup') throw new Refusal('SN1000', 'Request format error');
        // This sits under ofCamera because ofReachable would refuse a sleeping camera. wake checks
        // the status again when the timer fires, so several requests still wake it once.
        if (camera.status === 'sleep') clock.after(WAKING, () => wake(state, clock, deviceId));
      }),
    ),
    deviceOnline: ofCamera(state, ({ deviceId, camera }) => ({
      deviceId,
      onLine: camera.status === 'online' ? '1' : camera.status === 'sleep' ? '4' : '0',
      channels: camera.channels.map(({ channelId, status }) => ({ channelId, onLine: status === 'online' ? '1' : '0' })),
    })),
    getDevicePowerInfo: ofCamera(state, ({ camera }) => ({ electricitys: camera.batteries })),

    getAlarmMessage: ofCamera(state, ({ deviceId, camera, channel, params }) => {
      // Compared as text with localDate, so both limits must be written the way homeTime writes
      // them. Both ends are included.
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
      // Counts the alarms returned, after the cut to the newest 30 or the number asked for.
      return { count: found.length, nextAlarmId: -1, alarms: found };
    }),
    deleteAlarmMessage: ofCamera(state, ({ deviceId, params }) => {
      // The indexId is the alarmId from the list, as text: an alarm at second 1798808400 goes by
      // '1798808400000'. Alarms of other cameras at the same second stay.
      state.alarms = state.alarms.filter(alarm => alarm.deviceId !== deviceId || String(alarm.time * 1000) !== params['indexId']);
    }),
  };
}
