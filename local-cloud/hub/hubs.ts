// Hubs as a whole: registering one, and its own settings.
import type { Answers } from '../table.ts';
import { stateOf } from './arming-state.ts';
import { Refusal, type Body, type HubCloud } from './hub-cloud.ts';
import { newMember } from './members.ts';
import type { HubRecord } from './state.ts';

/** What the hub reports itself. Apps send it back with the settings, by then out of date. */
const REPORTED = ['id', 'groupsEnabled', 'battery', 'wifi', 'gsm', 'tampered', 'externallyPowered', 'activeChannels', 'noiseLevel', 'photoOnDemandDetails'];

export function hubs(cloud: HubCloud): Answers {
  return {
    addPanelAjax: request => {
      const { account } = cloud.signedIn(request);
      const { hubQrCode, hubName } = (request.body ?? {}) as Body;
      const key = String(hubQrCode).toUpperCase();
      if (request.place['userId'] !== account.id) throw new Refusal(403, 'Forbidden');
      if (!/^[0-9A-Z]{20}$/.test(key)) throw new Refusal(400, 'Hub QR code should be in format 00000-00000-00000-00000');
      // `key` has no dashes by now, so stored keys are compared without theirs.
      const hub = Object.values(cloud.state.hubs).find(other => other.key.replaceAll('-', '') === key);
      if (!hub) throw new Refusal(400, 'invalid_master_key');
      // Only a hub without any users can be registered, and whoever registers it becomes its
      // MASTER.
      if (Object.keys(hub.users).length) throw new Refusal(409, 'master_key_in_use');
      if (hubName) hub.record.name = String(hubName);
      hub.users[account.id] = newMember(account, 'MASTER', hub);
      return { body: { ...hub.record, state: stateOf(hub) } };
    },

    updateAjaxPanelById: cloud.inHub({ permission: 'HUB_OTHER_SETTINGS_UPDATE', hub: 'disarmed' }, ({ hub, body }) => {
      // `state` is left out of the record because `stateOf` works it out anew for replies, as in
      // `addPanelAjax`.
      const { state: _, ...settings } = body;
      if (!settings['name']) throw new Refusal(400, 'Validation error');
      // Takes just the fields the record already has, so that none is added as undefined.
      const reported = REPORTED.filter(field => field in hub.record).map(field => [field, hub.record[field]]);
      // The body replaces the record instead of being merged into it, so a setting the app leaves
      // out is gone. The reported fields are spread last and win: if the record says battery 55
      // and the body 80, it stays 55.
      hub.record = { ...settings, ...Object.fromEntries(reported) } as HubRecord;
    }),

    hubCommands: cloud.inHub({ permission: 'PRIVACY_ACCESS_SETTINGS', hub: 'online' }, ({ hub, place, body }) => {
      if (place['more'] !== 'switchOnDemandPhotoMode') throw new Refusal(501, `not built: ${place['more']}`);
      if (!Array.isArray(body['enabledFeatures'])) throw new Refusal(400, 'Validation error');
      hub.record.photoOnDemandDetails.enabledOnDemandPhotoFeatures = body['enabledFeatures'] as string[];
    }),
  };
}
