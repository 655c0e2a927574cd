// What people set up at a camera: firmware, network, clock, memory card, recordings, password.
import type { Clock } from '../clock.ts';
import { homeTime } from '../home/camera-picture.ts';
import { ofApp, ofCamera, ofReachable, Refusal, type Answers } from './platform.ts';
import type { Camera, CamerasState, Channel } from './state.ts';

/**
 * In milliseconds, like the clock.
 */
const DAY = 24 * 3600_000;
/** Milliseconds. */
const [FORMATTING, DOWNLOADING, UPGRADING] = [8000, 12_000, 12_000];

/** The networks around the home, with their passwords. */
export const NETWORKS = [
  { ssid: 'Berg home', bssid: '9C:1E:95:10:00:01', intensity: 5, auth: 'WPA2', password: 'Wifi1234' },
  { ssid: 'Berg guests', bssid: '9C:1E:95:10:00:02', intensity: 3, auth: 'OPEN', password: '' },
  { ssid: 'Nabonett', bssid: '9C:1E:95:77:00:09', intensity: 1, auth: 'WPA2', password: 'Secret99' },
];
/** Days of each kind of cloud recording. */
const STRATEGIES: Readonly<Record<string, { name: string; days: number }>> = {
  3: { name: 'Event recording, 3 days', days: 31 },
  114: { name: 'Event recording, 7 days', days: 31 },
  115: { name: 'Event recording, 30 days', days: 365 },
};

/**
 * Updates and formatting run without timers: the state keeps when they began or will end, and each
 * question works out from the clock how far they are. A change that is due, such as the new
 * version, is therefore made when somebody asks.
 */
export function settingsAnswers(state: CamerasState, clock: Clock): Answers {
  /** Where an update stands; it ends with the new version. */
  const progressOf = (camera: Camera): { status: string; percent: number } => {
    const past = camera.update?.began ? clock.now() - camera.update.began : undefined;
    if (past === undefined) return { status: 'idle', percent: 0 };
    // After 3000 ms the download is at 100 * 3000 / 12,000 = 25 percent. The upgrade counts from 0
    // again, so 15,000 ms gives 25 percent there.
    if (past < DOWNLOADING) return { status: 'downloading', percent: Math.floor((100 * past) / DOWNLOADING) };
    if (past < DOWNLOADING + UPGRADING) return { status: 'upgrading', percent: Math.floor((100 * (past - DOWNLOADING)) / UPGRADING) };
    // The right side is evaluated first, so the new version is read before the update is cleared.
    // From then on the camera counts as idle.
    [camera.version, camera.update] = [camera.update!.version, undefined];
    return { status: 'idle', percent: 0 };
  };
  const cardOf = ({ card }: Camera): { status: string; used: number; total: number } => {
    if (!card) return { status: 'empty', used: 0, total: 0 };
    // While formatting runs, the status is 'recovering' and nothing is used; once the time has
    // passed, the card's own values count again.
    if (card.formatsUntil && clock.now() < card.formatsUntil) return { status: 'recovering', used: 0, total: card.total };
    return { status: 'normal', ...card };
  };
  const cloudOf = ({ cloud }: Channel) => {
    // The status is -1 without a plan, 1 while it runs and 0 once it has ended.
    if (!cloud) return { strategyStatus: -1 };
    const { strategyId, from, until } = cloud;
    const times = { beginTime: homeTime(from), endTime: homeTime(until) };
    return { strategyStatus: clock.now() < until ? 1 : 0, strategyId, name: STRATEGIES[strategyId]!.name, ...times };
  };

  return {
    upgradeProcessDevice: ofApp(ofCamera(state, ({ camera }) => progressOf(camera))),
    deviceVersionList: ofCamera(state, ({ deviceId, camera }) => {
      // Called for its effect: an update that has run its time is completed here. Without it, the
      // old version would still be listed as upgradable until somebody asked for the progress.
      progressOf(camera);
      const { version, update } = camera;
      const upgradeInfo = update && { version: update.version, description: update.description };
      return { count: 1, deviceVersionList: [{ deviceId, version, canBeUpgrade: !!update, ...(upgradeInfo && { upgradeInfo }) }] };
    }),
    upgradeDevice: ofReachable(state, ({ camera }) => {
      if (!camera.update) throw new Refusal('DV1020', 'There is no newer version');
      // A second request during an update keeps the first start time, so the progress does not
      // jump back.
      camera.update.began ??= clock.now();
    }),

    wifiAround: ofReachable(state, ({ camera }) => ({
      enable: true,
      wLan: NETWORKS.map(({ password: _, ...network }) => ({ ...network, linkStatus: network.ssid === camera.wifi ? 2 : 0 })),
    })),
    controlDeviceWifi: ofReachable(state, ({ camera, params }) => {
      // A name that is not among the networks ends like a wrong password.
      const network = NETWORKS.find(({ ssid }) => ssid === params['ssid']);
      // The camera takes any order; with a wrong password it never comes back to the cloud, until somebody sets it up anew.
      if (network && network.password === params['password']) camera.wifi = network.ssid;
      else camera.status = 'offline';
    }),

    timeZoneQueryByDay: ofReachable(state, ({ camera }) => camera.zone),
    timeZoneConfigByDay: ofReachable(state, ({ camera, params }) => {
      const { areaIndex, timeZone, beginSunTime, endSunTime } = params;
      // Number(null) would be 0, so null and missing values are turned into NaN first and refused.
      // The text '8' passes, '8.5' does not.
      if ([areaIndex, timeZone].some(value => !Number.isInteger(Number(value ?? NaN)))) throw new Refusal('SN1000', 'Request format error');
      camera.zone = {
        areaIndex: Number(areaIndex),
        timeZone: Number(timeZone),
        beginSunTime: String(beginSunTime ?? ''),
        endSunTime: String(endSunTime ?? ''),
      };
    }),

    deviceSdcardStatus: ofReachable(state, ({ camera }) => ({ status: cardOf(camera).status })),
    deviceStorage: ofReachable(state, ({ camera }) => {
      const { used, total } = cardOf(camera);
      return { totalBytes: total, usedBytes: used };
    }),
    recoverSDCard: ofReachable(state, ({ camera }) => {
      if (!camera.card) throw new Refusal('DV1040', 'There is no memory card');
      // The used space drops to 0 at once, while the status stays 'recovering' for 8 seconds.
      Object.assign(camera.card, { used: 0, formatsUntil: clock.now() + FORMATTING });
      return { result: 'start-recover' };
    }),

    getDeviceCloud: ofApp(ofCamera(state, ({ channel }) => cloudOf(channel))),
    queryCloudRecordCallNum: ofApp(({ params }) => ({ callNum: state.openings[String(params['strategyId'])] ?? 0 })),
    openCloudRecord: ofApp(
      ofCamera(state, ({ channel, params }) => {
        const id = String(params['strategyId']);
        // Refuses an unknown plan as well as one with no openings left. The first test also
        // protects cloudOf, which reads the plan's name without checking that it exists.
        if (!STRATEGIES[id] || !state.openings[id]) throw new Refusal('CL1001', 'No openings are left');
        state.openings[id]--;
        // Plan 115 runs for 365 days from now. A plan the channel already had is replaced, not
        // extended.
        channel.cloud = { strategyId: Number(id), from: clock.now(), until: clock.now() + STRATEGIES[id].days * DAY };
      }),
    ),

    queryLocalRecordPlan: ofReachable(state, ({ channel }) => ({ rules: channel.plan ?? [] })),
    setLocalRecordPlanRules: ofReachable(state, ({ channel, params }) => {
      if (!Array.isArray(params['rules'])) throw new Refusal('SN1000', 'Request format error');
      // The new rules replace the whole plan, so an empty list clears it.
      channel.plan = params['rules'] as Channel['plan'] & object;
    }),

    modifyDevicePwd: ofApp(
      ofReachable(state, ({ camera, params }) => {
        // The old password is checked before the new one's length, so a caller who gets it wrong
        // sees DV1025 whatever the new one is.
        if (params['oldPwd'] !== camera.password) throw new Refusal('DV1025', 'The device password is wrong');
        if (String(params['newPwd'] ?? '').length < 8) throw new Refusal('DV1026', 'The new password is too short');
        // For a camera without 'SCCode' among its abilities, this is also the code that bindDevice
        // asks for from now on.
        camera.password = String(params['newPwd']);
      }),
    ),
  };
}
