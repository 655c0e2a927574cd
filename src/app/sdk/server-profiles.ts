// How programs outside the app speak to PowerManage. Whoever manages a server works with the cookie of the sign-in, and the managers'
// interfaces of two servers have addresses of their own: callers choose one by its key, in place of a version.
import { HttpFailure } from '#platform/network/http-request';
import type { PlainReply, Row, Transport } from './request.ts';
import { REQUESTS, type RequestName } from './requests.ts';

/** Names of the two servers, which are the keys of their interfaces. The second one has another for administrators: `<name>_admin`. */
export interface ProfiledServers {
  first: string;
  second: string;
}

const UNAVAILABLE = 'Endpoint not found!';
/** Where an interface departs from version 9.0; null: it has no such request. */
type Addresses = Partial<Record<RequestName, string | null>>;

const FIRST: Addresses = {
  registInteractiveUser: null,
  registCompleteInteractiveUser: null,
  authenticateToTyco: '/api/login/sign',
  getAllUnits: '/api/units_all/getallunits?count={pageSize}',
  getUsersTyco: '/api/user/getallusers?count={pageSize}',
  getRoles: '/api/role/getallroles?count={pageSize}',
  getActionLog: '/api/actionlog/list?count={pageSize}',
  getGroups: '/api/group/getallgroups?count={pageSize}',
  getLog: '/api/event/getallevents?count={pageSize}&sort={ordering}&start={page}',
};

const SECOND: Addresses = {
  registInteractiveUser: null,
  registCompleteInteractiveUser: null,
  getDiagnosticFeatures: UNAVAILABLE,
  getDiagnosticState: UNAVAILABLE,
  getUnitUsers: UNAVAILABLE,
  getMine: UNAVAILABLE,
  getGeneralIsonlines: '/unit_general/isonline/unt_id/{id}/format/json',
  getGeneralForms: '/unit_general/list/unt_id/{id}',
  getLocations: '/unit_locations/getall/unt_id/{id}/format/json',
  getDiagnosticLists: '/unit_diagnostic/info/unt_id/{id}/format/json',
  getAllUnits: '/units_all/getallunits/format/json?start={page}&count={pageSize}',
  getUsersTyco: '/user/getallusers/format/json?start={page}&count={pageSize}',
  getRoles: '/role/getallroles/format/json?start={page}&count={pageSize}',
  getActionLog: '/actionlog/list?search=',
  getGroups: '/group/getallgroups/format/json?start={page}&count={pageSize}',
  getLog: '/event/getallevents/format/json?filter=&&:_unt_serial={id};&start={page}&count={pageSize}',
  upload: '/pmaxconfig/upload/unt_id/{id}/force/1/format/json',
  getConfig: '/pmaxconfig/download/unt_id/{id}/format/json',
};

const ADMINISTRATOR: Addresses = {
  ...SECOND,
  authenticateToTyco: '/login/sign/format/json',
  getLog: '/event/getallevents/format/json?start={page}&count={pageSize}',
  getZonesPmax: '/pmaxstate/getallzones/unt_id/{id}/format/json?start={page}&count={pageSize}',
};

export const profilesOf = ({ first, second }: ProfiledServers) => ({ [first]: FIRST, [second]: SECOND, [`${second}_admin`]: ADMINISTRATOR });

/** Sent with the cookie, whatever the interface. */
const WITH_COOKIE: readonly RequestName[] = [
  ...(['getAllUnits', 'getGeneralForms', 'getGeneralIsonlines', 'getLocations', 'getMine', 'getLog', 'getConfig', 'getZonesPmax', 'upload'] as const),
  ...(['getDiagnosticFeatures', 'getDiagnosticLists', 'getDiagnosticState'] as const),
  ...(['getUsersTyco', 'getUnitUsers', 'getRoles', 'getActionLog', 'getGroups'] as const),
];
/** Forms for administrators, JSON for others. */
const FORMS: readonly RequestName[] = ['authenticateToTyco', 'upload'];

export function adaptTo(servers?: ProfiledServers): NonNullable<Transport['adapt']> {
  const profiles = new Map<unknown, Addresses>(servers && Object.entries(profilesOf(servers)));
  return (name, params) => {
    const profile = profiles.get(params['apiVersion']);
    const isAdministrator = profile === ADMINISTRATOR;
    const row: Row = { ...REQUESTS[name] };
    const address = profile?.[name];
    if (address === UNAVAILABLE) throw new HttpFailure(UNAVAILABLE);
    if (address !== undefined) row.template = address && `https://{url}${address}`;
    if (WITH_COOKIE.includes(name)) row.headers = isAdministrator ? 'pmAdministrator' : 'pmCookie';
    if (isAdministrator && FORMS.includes(name)) row.body = { multipart: { '...': '{body}' } };
    row.reply = replyOf(name, profile);
    return { row, params: profile ? { ...params, apiVersion: '9.0' } : params };
  };
}

function replyOf(name: RequestName, profile?: Addresses): PlainReply | undefined {
  switch (name) {
    case 'authenticateToTyco':
      return { is: 'cookie', whenEmpty: profile !== FIRST };
    case 'getGeneralForms':
      return profile === ADMINISTRATOR ? { is: 'text' } : undefined;
    case 'getAllUnits':
    case 'getConfig':
    case 'getZonesPmax':
      return { is: 'text', whenEmpty: true };
    default:
      return undefined;
  }
}
