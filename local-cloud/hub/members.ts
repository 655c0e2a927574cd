// The people on a hub, who may do what, and the installers who ask to come in.
import type { Answers } from '../table.ts';
import { aboutPart, byUser } from './events.ts';
import { found, notFound, Refusal, type HubCloud } from './hub-cloud.ts';
import { ADMIN_PERMISSIONS, USER_PERMISSIONS } from './permissions.ts';
import type { Account, Hub, Member, PhotoPermission } from './state.ts';

const HOUR = 3600_000;
const NOTIFICATIONS = ['ALARM', 'COMMON', 'FUNCTION_RECOVERED', 'MALFUNCTION', 'SECURITY'];

/**
 * Members other than USER start with the admin permissions. The list is copied, so that changing
 * one member's permissions leaves the shared constant alone. Group rights cover just the groups
 * the hub has at this moment.
 */
export function newMember({ id, firstName, lastName }: Account, hubBindingRole: Member['hubBindingRole'], hub: Pick<Hub, 'groups'>): Member {
  return {
    id,
    firstName,
    lastName,
    hubBindingRole,
    permissions: [...(hubBindingRole === 'USER' ? USER_PERMISSIONS : ADMIN_PERMISSIONS)],
    groupsPermissions: Object.keys(hub.groups).map(groupId => ({ groupId, groupPermissions: ['ARM', 'DISARM'] })),
    photoOnDemandPermissions: [],
    notificationSettings: Object.fromEntries(NOTIFICATIONS.map(kind => [kind, kind === 'ALARM' ? ['PUSH', 'SMS'] : ['PUSH']])),
    imageUrls: null,
  };
}

export function members(cloud: HubCloud): Answers {
  const { state } = cloud;

  const bind = (hub: Hub, account: Account, role: Member['hubBindingRole']) => {
    hub.users[account.id] = newMember(account, role, hub);
    // Keyed by the account's id, which is what `deleteUserHubMonitoring` later expects as
    // `companyId`.
    if (role === 'PRO') hub.monitoring[account.id] = { companyName: 'North Alarm' };
    cloud.log(hub, byUser(account, '07', 'LIFECYCLE'));
  };

  // Throws if the id is not on the hub, so callers that can't be sure of it have to look first.
  const unbind = (hub: Hub, id: string) => {
    const member = found(hub.users, id, 'USER');
    delete hub.users[id];
    delete hub.monitoring[id];
    cloud.log(hub, byUser(member, '08', 'LIFECYCLE'));
  };

  return {
    bindUserToHub: cloud.inHub({ permission: 'USER_ADD' }, ({ hub, body }) => {
      const login = String(body['login']).toLowerCase();
      const role = body['hubBindingRole'] === 'PRO' ? 'PRO' : 'USER';
      // Login, role and confirmation must all fit. A login known only as PRO is therefore not
      // found when a USER is asked for, and gets an invitation instead.
      const account = Object.values(state.accounts).find(other => other.login === login && other.role === role && other.confirmed);
      if (role === 'PRO' && !account) throw new Refusal(404, 'profi_does_not_exist');
      if (account && hub.users[account.id]) throw new Refusal(409, 'The user is already bound to the hub');
      // Clears an older invitation in both cases: a bound user no longer needs it, and an invited
      // one is pushed again below without a duplicate.
      hub.invites = hub.invites.filter(invited => invited !== login);
      if (account) {
        bind(hub, account, role);
        return { result: 'USER_BOUND' };
      }
      hub.invites.push(login);
      cloud.sendMail(login, `You are invited to the hub ${hub.record.name}`);
      return { result: 'USER_INVITED' };
    }),

    revokeInvitation: cloud.inHub({ permission: 'USER_ADD' }, ({ hub, body }) => {
      const email = String(body['email']).toLowerCase();
      if (!hub.invites.includes(email)) throw notFound('INVITE', email);
      hub.invites = hub.invites.filter(invited => invited !== email);
    }),

    unbindUserFromHub: cloud.inHub({}, ({ hub, member, place }) => {
      const id = place['boundUserId']!;
      // Leaving the hub oneself needs no permission, removing somebody else does.
      if (id !== member.id && !member.permissions.includes('USER_DELETE')) throw new Refusal(403, 'Forbidden');
      unbind(hub, id);
    }),

    updateUserToAjax: cloud.inHub({}, ({ hub, member, place, body }) => {
      const user = found(hub.users, place['boundUserId'], 'USER');
      const { hubBindingRole, permissions, groupsPermissions, notificationSettings } = body as Partial<Member>;
      const rights = { hubBindingRole, permissions, groupsPermissions };
      // Compared as JSON text, so order matters: the same permissions in another order count as a
      // change.
      const isSame =
        JSON.stringify(rights) ===
        JSON.stringify({ hubBindingRole: user.hubBindingRole, permissions: user.permissions, groupsPermissions: user.groupsPermissions });
      const mayChange = member.permissions.includes('USER_PERMISSIONS_UPDATE');
      // Without the permission, members can change only their own notification settings, and must
      // send all three rights along just as they are stored.
      if (!mayChange && !(isSame && user === member)) throw new Refusal(403, 'Forbidden');
      // The trip through JSON drops undefined fields. `Object.assign` would otherwise overwrite
      // stored values with undefined wherever the body lacks a field.
      Object.assign(user, JSON.parse(JSON.stringify({ ...rights, notificationSettings })));
    }),

    putUserCommands: cloud.inHub({ permission: 'PRIVACY_ACCESS_SETTINGS' }, ({ hub, place, body }) => {
      if (place['more'] !== 'photoOnDemand/permissions') throw new Refusal(501, `not built: ${place['more']}`);
      const user = found(hub.users, place['boundUserId'], 'USER');
      const { id } = found(hub.devices, place['deviceId'], 'DEVICE');
      const others = user.photoOnDemandPermissions.filter(({ targetDeviceId }) => targetDeviceId !== id);
      // Keeps one entry per device, the new one replacing the old. `targetDeviceId` comes last so
      // that the id from the path beats any in the body.
      user.photoOnDemandPermissions = [...others, { ...(body as unknown as PhotoPermission), targetDeviceId: id }];
    }),

    deleteUserHubMonitoring: cloud.inHub({ permission: 'USER_DELETE' }, ({ hub, place }) => {
      const { companyName } = found(hub.monitoring, place['companyId'], 'COMPANY');
      // Ends the monitoring only. The installer stays in `hub.users` until unbound.
      delete hub.monitoring[place['companyId']!];
      cloud.log(hub, aboutPart('M_2B_41', companyName, 'COMPANY', place['companyId']!));
    }),

    getAccessRequest: cloud.inHub({}, ({ hub }) => hub.accessRequest ?? undefined),

    updateAccessRequest: cloud.inHub({ permission: 'USER_ADD' }, ({ hub, account, place, body }) => {
      const request = hub.accessRequest;
      if (!request || String(request.requestId) !== place['requestNumber']) throw notFound('ACCESS_REQUEST', place['requestNumber']!);
      // Cleared whether accepted or declined, so a request can be answered once and a second
      // answer finds nothing.
      hub.accessRequest = null;
      const hours = request.accessTimeHours;
      // Logged before the return below, so the answer is on record even if no installer gets
      // bound.
      cloud.log(hub, byUser(account, body['declined'] ? '0B' : hours ? '09' : '0A', 'COMMON'));
      const installer = Object.values(state.accounts).find(({ login, role }) => role === 'PRO' && login === request.proEmail);
      // An installer who is already on the hub is not bound again, since that would replace the
      // member and reset the permissions.
      if (body['declined'] || !installer || hub.users[installer.id]) return;
      bind(hub, installer, 'PRO');
      // A request for 8 hours ends after 28,800,000 ms, one without hours has no end. The
      // installer may have been removed by then, and `unbind` would throw.
      if (hours) cloud.later(hours * HOUR, () => hub.users[installer.id] && unbind(hub, installer.id));
    }),
  };
}
