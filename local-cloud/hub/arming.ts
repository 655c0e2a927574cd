/*
 * Carries out orders to arm, disarm or switch night mode, for a whole hub or one group, and turns
 * group mode on and off. An order is checked against the member's permissions, then written to the
 * hub, and logged if it changed something. Without groups the state lives in hub.armed, with
 * groups in each group's state; hub.nightMode serves both.
 */
import type { Answers } from '../table.ts';
import { stateOf } from './arming-state.ts';
import { byUser } from './events.ts';
import { found, Refusal, type HubCloud } from './hub-cloud.ts';
import type { Permission } from './permissions.ts';
import type { Group, Hub, Member } from './state.ts';

const COMMANDS: Record<string, { permission: Permission; event: string }> = {
  ARM: { permission: 'ARM', event: '01' },
  DISARM: { permission: 'DISARM', event: '00' },
  NIGHT_MODE_ON: { permission: 'NIGHT_MODE', event: '02' },
  NIGHT_MODE_OFF: { permission: 'NIGHT_MODE', event: '28' },
};

export function arming(cloud: HubCloud): Answers {
  return {
    setAjaxState: cloud.inHub({ hub: 'online' }, ({ hub, member, account, place, body }) => {
      const name = String(body['command']);
      const command = COMMANDS[name];
      // An address part like "/groups/7" splits into "", "groups" and "7". An empty one gives
      // undefined, which means the whole hub.
      const groupId = place['groupId']!.split('/')[2];
      if (!command || (groupId && name.startsWith('NIGHT'))) throw new Refusal(400, 'Validation error');
      const group = groupId ? found(hub.groups, groupId, 'GROUP') : undefined;
      if (!mayOrder(member, name, group)) throw new Refusal(403, 'Forbidden');
      // Taken as text because the groups are changed in place. The groups are included since the
      // hub's word may not change: with one of three armed, arming a second leaves it partially
      // armed.
      const before = JSON.stringify([stateOf(hub), hub.groups]);
      if (group) group.state = name === 'ARM' ? 'ARMED' : 'DISARMED';
      else commandHub(hub, name);
      if (JSON.stringify([stateOf(hub), hub.groups]) !== before) cloud.log(hub, byUser(account, command.event, 'SECURITY'));
    }),

    setOnOffGroupMode: cloud.inHub({ permission: 'GROUP_ADD_UPDATE_DELETE', hub: 'disarmed' }, ({ hub, body }) => {
      const isOn = body['groupsMode'] === 'ON';
      // A device outside the groups could not be armed in group mode. A hub without devices
      // passes.
      const isReady = Object.keys(hub.groups).length > 0 && Object.values(hub.devices).every(({ groupId }) => groupId);
      if (isOn && !isReady) throw new Refusal(409, 'WRONG_STATE');
      hub.record.groupsEnabled = isOn;
      setGroups(hub, 'DISARMED', () => true);
    }),
  };
}

/** Without a group: the whole hub. */
export function mayOrder({ hubBindingRole, permissions, groupsPermissions }: Member, command: string, group?: Group): boolean {
  // A master needs no rights in the group, but still the general permission for the command.
  const isOpen = !group || hubBindingRole === 'MASTER';
  return (
    permissions.includes(COMMANDS[command]!.permission) &&
    (isOpen || groupsPermissions.some(({ groupId, groupPermissions }) => groupId === group.id && groupPermissions.includes(command)))
  );
}

function commandHub(hub: Hub, command: string): void {
  // Every other command ends night mode, so ARM does too.
  hub.nightMode = command === 'NIGHT_MODE_ON';
  if (!hub.record.groupsEnabled) hub.armed = command === 'ARM';
  else if (command === 'ARM') setGroups(hub, 'ARMED', group => group.bulkArmInvolved);
  else if (command === 'DISARM') setGroups(hub, 'DISARMED', group => group.bulkDisarmInvolved);
}

/**
 * Groups that aren't involved keep their state.
 */
function setGroups(hub: Hub, state: Group['state'], isInvolved: (group: Group) => boolean): void {
  for (const group of Object.values(hub.groups)) if (isInvolved(group)) group.state = state;
}
