import type { Gathered } from '#core/reading/load';
import { tail } from '#sdk/address';
import { AjaxHubUser } from './hub-records.ts';
import type { OpenHub } from './open-hub.ts';

/** Everybody at the hub with all that it tells of them: first its administrators, then installers and users. */
export async function usersByRole(hub: OpenHub): Promise<Gathered<AjaxHubUser[]>> {
  const role = ({ hubBindingRole }: AjaxHubUser) => hubBindingRole?.toLowerCase() ?? '';
  return (await hub.list(tail`users`, AjaxHubUser)).map(users => users.sort((one, other) => role(one).localeCompare(role(other))));
}
