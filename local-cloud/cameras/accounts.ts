// Who may see which camera: each panel has an account of its own.
import { randomUUID } from 'node:crypto';
import { ofApp, Refusal, type Answers } from './platform.ts';
import type { Camera, CamerasState } from './state.ts';

/**
 * Pages count from 1: pageNo 2 with pageSize 10 gives slice(10, 20), the 11th to the 20th item. A
 * page past the end is empty. If either value is missing, both bounds are NaN, which slice takes
 * as 0, so the page is empty too.
 */
const page = <Item>(all: readonly Item[], { pageNo, pageSize }: Record<string, unknown>): Item[] =>
  all.slice((Number(pageNo) - 1) * Number(pageSize), Number(pageNo) * Number(pageSize));

export function accountAnswers(state: CamerasState): Answers {
  // An openid of null marks the app's own token; holderOf later reads this entry to tell it from a
  // panel's token.
  const newToken = (openid: string | null) => {
    const token = `${openid === null ? 'At' : 'St'}_${randomUUID().replaceAll('-', '')}`;
    state.tokens[token] = { openid };
    return { accessToken: token, expireTime: 3 * 24 * 3600 };
  };
  // Searches the accounts backwards, from openid to name. It throws when nothing fits, so callers
  // can rely on an existing panel; subAccountToken calls it for that check alone.
  const panelOf = (openid: unknown): string => {
    const found = Object.keys(state.accounts).find(name => state.accounts[name] === openid);
    if (!found) throw new Refusal('SUB1008', 'The sub-account does not exist');
    return found;
  };
  // The count covers every camera the panel may use, before paging, so a caller can see that more
  // pages follow.
  const devicesOf = (panel: string, params: Record<string, unknown>) => {
    const all = Object.entries(state.devices).filter(([, { boundBy, accounts }]) => boundBy === 'app' && accounts.includes(panel));
    return { count: all.length, deviceList: page(all, params).map(([deviceId, camera]) => record(deviceId, camera)) };
  };

  return {
    accessToken: () => newToken(null),
    subAccountToken: ofApp(({ params }) => (panelOf(params['openid']), newToken(String(params['openid'])))),
    createSubAccount: ofApp(({ params }) => {
      const name = String(params['account'] ?? '');
      if (!name) throw new Refusal('SUB1001', 'The account is missing');
      // Must come before the assignment below: a second openid under the same name would leave
      // tokens of the first one without an account.
      if (Object.hasOwn(state.accounts, name)) throw new Refusal('SUB1010', 'The sub-account already exists');
      return { openid: (state.accounts[name] = `open-${randomUUID()}`) };
    }),
    getOpenIdByAccount: ofApp(({ params }) => {
      const openid = state.accounts[String(params['account'])];
      if (!openid) throw new Refusal('SUB1008', 'The sub-account does not exist');
      return { openid };
    }),
    listSubAccount: ofApp(({ params }) => {
      const all = Object.entries(state.accounts).map(([account, openid]) => ({ account, openid }));
      return { total: all.length, accounts: page(all, params) };
    }),
    deleteSubAccount: ofApp(({ params }) => void delete state.accounts[panelOf(params['openid'])]),
    listSubAccountDevice: ofApp(({ params }) => devicesOf(panelOf(params['openid']), params)),
    // Not wrapped in ofApp, as this one needs the opposite: a panel's token. The app's own token
    // arrives here with panel undefined and is refused.
    subAccountDeviceList: ({ params, panel }) => {
      if (!panel) throw new Refusal('OP1009', 'No permission');
      return devicesOf(panel, params);
    },
    /** From now on the panel may use the camera. */
    addPolicy: ofApp(({ params }) => {
      const panel = panelOf(params['openid']);
      for (const { resource = [] } of (params['policy'] as { statement?: { resource?: string[] }[] } | undefined)?.statement ?? []) {
        for (const name of resource) {
          // 'dev:7A0C1LIV0001' and '7A0C1LIV0001' both lead to the same camera.
          const camera = state.devices[name.replace(/^dev:/, '')];
          if (camera?.boundBy !== 'app') throw new Refusal('DV1002', 'The device is not bound to this account');
          // A repeated grant leaves a single entry in the list.
          if (!camera.accounts.includes(panel)) camera.accounts.push(panel);
        }
      }
    }),
  };
}

/**
 * A sleeping camera passes its 'sleep' on to each channel; in any other state the channels report
 * their own status.
 */
const record = (deviceId: string, { name, deviceModel, version, status, ability, channels }: Camera) => ({
  deviceId,
  name,
  deviceModel,
  version,
  status,
  ability,
  brand: 'general',
  channelNum: String(channels.length),
  channels: channels.map(channel => ({ channelId: channel.channelId, channelName: channel.channelName, status: status === 'sleep' ? status : channel.status })),
});
