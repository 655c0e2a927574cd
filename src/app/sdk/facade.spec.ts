import { HttpFailure, type HttpRequest } from '#platform/network/http-request';
import { SETTINGS } from '#platform/settings';
import { tail } from './address.ts';
import { VendorFacade } from './facade.ts';
import { HEADERS, REQUESTS, type RequestName } from './requests.ts';

/** What the facade would send; `reply` comes back. */
function recorder(isPhone = false, reply?: unknown) {
  const sent: HttpRequest[] = [];
  const sdk = new VendorFacade({ isPhone, send: async request => (sent.push(request), reply) });
  return { sdk, sent };
}

const crow = { token: 'T', control_panel_mac: '001D' };
const panel = { uToken: 'U', sToken: 'S', url: 'pm.example.com' };
const hub = { userId: 'A', hubId: 'H' };
const gateway = { idToken: 'I' };

type Call = (sdk: VendorFacade) => Promise<unknown>;
const CASES: [line: string, body: unknown, call: Call][] = [
  // Crow
  ['PATCH crow/panels/001D/areas/0/', { state: 'arm', force: true }, sdk => sdk.arm({ ...crow, output_id: 0 })],
  ['PATCH crow/panels/001D/outputs/7/', { state: false }, sdk => sdk.outputOnOff(false, { ...crow, output_id: 7 })],
  ['GET crow/panels/001D/events/?page_size=10&page=0', undefined, sdk => sdk.getEvents({ ...crow, page: 0, pageSize: 10 })],
  ['GET crow/panels/001D/pictures/', undefined, sdk => sdk.getPictures({ ...crow, page: 2, ordering: 'created desc' })],
  [
    'GET crow/panels/001D/pictures/?page_size=1&page=1&ordering=created%20desc',
    undefined,
    sdk => sdk.getPictures({ ...crow, page: 1, pageSize: 1, ordering: 'created desc' }),
  ],
  [
    'GET crow/panels/001D/measurements/zone/5/interface/2/?duration=1day',
    undefined,
    sdk => sdk.getMeasurementsByDevice({ ...crow, type: 'zone', output_id: 5, interface_id: 2, body: { duration: '1day' } }),
  ],
  [
    'PATCH crow/panel_users/17/',
    { control_panel: { mac: 'M', remote_access_password: 'R' }, user_code: '1234' },
    sdk => sdk.modifyCrowPanelUser({ token: 'T', body: { user_id: 17, mac: 'M', remote_access_pw: 'R', userCode: '1234' } }),
  ],
  // Hub
  [
    'PUT hub/user/A/hubs/H/commands/arming',
    { command: 'NIGHT_MODE_ON', ignoreProblems: true },
    sdk => sdk.setStateAjax({ token: 'T', body: { ...hub, state: 'NIGHT_MODE_ON', groupId: null } }),
  ],
  [
    'PUT hub/user/A/hubs/H/groups/0/commands/arming',
    { command: 'ARM', ignoreProblems: true },
    sdk => sdk.setStateAjax({ token: 'T', body: { ...hub, state: 'ARM', groupId: 0 } }),
  ],
  ['GET hub/user/A/hubs/H', undefined, sdk => sdk.getHubInfo({ token: 'T', body: hub })],
  ['GET hub/user/A/hubs/H/logs?page=a%26b', undefined, sdk => sdk.getHubInfo({ token: 'T', body: { ...hub, more: tail`logs?page=${'a&b'}` } })],
  ['POST hub/user/A/hubs', { hubQrCode: 'Q' }, sdk => sdk.createHub({ token: 'T', body: { userId: 'A', hubQrCode: 'Q', hubName: '' } })],
  [
    'POST hub/user/A/hubs/H/users',
    { login: 'x@example.com', hubBindingRole: 'USER' },
    sdk => sdk.bindUserToHub({ token: 'T', body: { ...hub, login: 'x@example.com' } }),
  ],
  [
    'POST hub/user/A/hubs/H/devices',
    { deviceQrCode: 'D', deviceName: 'Door', roomId: 1, groupId: null },
    sdk => sdk.linkDeviceAjax({ token: 'T', body: { ...hub, deviceId: 'D', deviceName: 'Door', roomId: 1, groupId: null } }),
  ],
  [
    'PUT hub/user/A/hubs/H/groups/3',
    { groupName: 'Up', bulkArmInvolved: true },
    sdk => sdk.groupUpdateInfo({ token: 'T', body: { ...hub, groupId: 3, groupName: 'Up', additionalBodyData: { bulkArmInvolved: true } } }),
  ],
  ['GET hub/user?login=a%2Bb%40example.com', undefined, sdk => sdk.getAccountByEmailOrPhone({ token: '', body: { email: 'a+b@example.com', phone: '1' } })],
  ['POST hub/refresh', { userId: 'A', refreshToken: 'R' }, sdk => sdk.getRefreshToken('A', 'R')],
  // PowerManage
  ['POST pm/rest_api/9.0/set_state', { partition: 1, state: 'AWAY' }, sdk => sdk.armTyco({ ...panel, apiVersion: 9, body: { partition: 1, state: 'AWAY' } })],
  ['POST pm/rest_api/4.0/arm_home', { partition: 1, state: 'HOME' }, sdk => sdk.stayTyco({ ...panel, apiVersion: 4, body: { partition: 1, state: 'HOME' } })],
  ['POST pm/rest_api/3.0/disarm', { state: 'DISARM' }, sdk => sdk.armTyco({ ...panel, apiVersion: '3.0', body: { state: 'DISARM' } })],
  ['POST pm/rest_api/4.0/login', { user_code: '1' }, sdk => sdk.panelLogin({ ...panel, apiVersion: 4, body: { user_code: '1' } })],
  [
    'POST pm/rest_api/9.0/set_bypass_zone?zone=7&set=false',
    { zone: 7, set: false },
    sdk => sdk.bypassTyco({ ...panel, apiVersion: 9, id: 7, set: 'false', body: { zone: 7, set: false } }),
  ],
  [
    'POST pm/rest_api/9.0/send_home_automation_command',
    { id: 3, value: 'Off' },
    sdk => sdk.sendHomeAutCommandTyco({ ...panel, apiVersion: 9, body: { id: 3, value: 'Off' } }),
  ],
  // Z-Wave gateway
  [
    'POST gateway/iotRequests',
    {
      action: 'SEND_COMMAND_TO_IOT_GATEWAY',
      gatewayId: 'gw-P',
      commandPath: '/cgi/zcgi/networks//zwif_dlck',
      commandData: [{ cmd: 4 }, { ifd: 8 }, { mode: 0 }],
    },
    sdk => sdk.controlNode({ ...gateway, body: { panelId: 'P', ifd: 8, value: 0 } }, 'DOOR_LOCK'),
  ],
  [
    'POST gateway/iotRequests',
    { action: 'REMOVE_DEVICE_FROM_IOT_GATEWAY', gatewayId: 'gw-P' },
    sdk => sdk.addRemoveDevice({ ...gateway, body: { gatewayId: 'P', type: 'Add' } }),
  ],
];

const shortened = (address: string) =>
  address
    .replace(SETTINGS.crowUrl, 'crow')
    .replace(SETTINGS.ajaxUrl, 'hub')
    .replace('https://pm.example.com', 'pm')
    .replace(`https://${SETTINGS.zwaveIntegration}.${SETTINGS.functionsDomain}`, 'gateway');

describe('what the facade sends', () => {
  it.each(CASES)('%s %j', async (line, body, call) => {
    const { sdk, sent } = recorder();
    await call(sdk);
    expect(sent.map(({ method, address }) => `${method} ${shortened(address)}`)).toEqual([line]);
    const json = sent[0]?.body && 'json' in sent[0].body ? (JSON.parse(JSON.stringify(sent[0].body.json)) as unknown) : undefined;
    expect(json).toEqual(body);
  });

  it.each<[string, Call, web: object, phone: object]>([
    ['a Crow reading', sdk => sdk.getZones(crow), { Authorization: 'Bearer T' }, { 'Content-Type': 'application/json', Authorization: 'Bearer T' }],
    [
      'a Crow configuration',
      sdk => sdk.deleteUser({ ...crow, output_id: 1, personalCode: '1234' }),
      { Authorization: 'Bearer T', 'X-Crow-CP-User': '1234' },
      { 'Content-Type': 'application/json', Authorization: 'Bearer T', 'X-Crow-CP-User': '1234' },
    ],
    [
      'a recipient of a Crow panel',
      sdk => sdk.deleteEmail({ ...crow, output_id: 1 }),
      { Authorization: 'Bearer T', 'X-Crow-CP-User': '' },
      { 'Content-Type': 'application/json', Authorization: 'Bearer T' },
    ],
    [
      'an old panel without a user token',
      sdk => sdk.panelLogin({ ...panel, uToken: null, apiVersion: 4, body: {} }),
      { 'Content-Type': 'application/json', 'User-Token': '' },
      { 'Content-Type': 'application/json' },
    ],
    [
      'events in a language',
      sdk => sdk.getEventsTyco({ ...panel, apiVersion: 9, body: { lang: 'nb' } }),
      { 'Content-Type': 'application/json', 'User-Token': 'U', 'Session-Token': 'S', 'Accept-Language': 'nb, en;q=0.9,*;q=0.5' },
      { 'Content-Type': 'application/json', 'User-Token': 'U', 'Session-Token': 'S', 'Accept-Language': 'nb, en;q=0.9,*;q=0.5' },
    ],
    [
      'renewed hub tokens',
      sdk => sdk.getRefreshToken('A', 'R'),
      { 'Content-Type': 'application/json', 'X-Api-Key': SETTINGS.ajaxApiKey },
      { 'Content-Type': 'application/json', 'X-Api-Key': SETTINGS.ajaxApiKey },
    ],
  ])('has exactly the headers of %s', async (_, call, web, phone) => {
    for (const [isPhone, headers] of [[false, web] as const, [true, phone] as const]) {
      const { sdk, sent } = recorder(isPhone);
      await call(sdk);
      expect(sent[0]?.headers).toEqual(headers);
    }
  });

  it('sends forms with exactly their fields', async () => {
    const { sdk, sent } = recorder();
    const picture = new Blob(['x']);
    await sdk.authCrow({ body: { username: 'u', password: 'p', grant_type: 'password', client_id: 'c', client_secret: 's' } });
    await sdk.roomUpdateImage({ token: 'T', body: { ...hub, roomId: 4, image: picture } });
    expect(sent.map(({ body }) => body)).toEqual([
      { form: { username: 'u', password: 'p', grant_type: 'password', client_id: 'c', client_secret: 's' } },
      { form: { image: picture } },
    ]);
  });

  it('turns notification modes into named flags and back', async () => {
    const { sdk, sent } = recorder(false, { recipient_mode: 5 });
    const settings = (await sdk.emailNotifications({ ...panel, apiVersion: 9, body: { Simple: true } })) as { recipient_modeData: Record<string, boolean> };
    const on = Object.entries(settings.recipient_modeData).filter(([, isOn]) => isOn);
    expect(on.map(([flag]) => flag)).toEqual(['ALERT', 'RESTORE']);
    // The order of the fields doesn't matter.
    const data = Object.fromEntries(Object.entries({ ...settings.recipient_modeData, NOTICE: true }).reverse()) as never;
    await sdk.updateEmailNotifications({ ...panel, apiVersion: 9, body: { Simple: true, data } });
    expect(sent[1]?.body).toEqual({ json: { mode: 1029 } });
  });
});

describe('what is not sent', () => {
  it.each<[string, Call]>([
    ['a room without an id', sdk => sdk.roomDelete({ token: 'T', body: { ...hub, roomId: '' } })],
    ['a room that is the hub', sdk => sdk.roomDelete({ token: 'T', body: { ...hub, roomId: '..' } })],
    ['a device that is the list', async sdk => sdk.getHubInfo({ token: 'T', body: { ...hub, more: tail`devices/${undefined}` } })],
    ['an area of no panel', sdk => sdk.arm({ token: 'T', control_panel_mac: undefined as never, output_id: 1 })],
    ['a server with a path', sdk => sdk.getTycoPanelStatusTyco({ ...panel, url: 'pm.example.com/evil?', apiVersion: 9 })],
    ['a server behind credentials', sdk => sdk.getTycoPanelStatusTyco({ ...panel, url: 'pm.example.com@evil.example.com', apiVersion: 9 })],
    ['a server of an unknown version', sdk => sdk.getTycoPanelStatusTyco({ ...panel, apiVersion: 10 })],
    ['a registration at an old server', sdk => sdk.registInteractiveUser({ ...panel, apiVersion: 4, body: { email: 'x' } })],
    ['a switch that is neither on nor off', sdk => sdk.outputOnOff(undefined as never, { ...crow, output_id: 1 })],
    ['a node of an unknown kind', sdk => sdk.controlNode({ ...gateway, body: { panelId: 'P', ifd: 1, value: 0 } }, 'toString' as never)],
  ])('%s', async (_, call) => {
    const { sdk, sent } = recorder();
    const failure = await call(sdk).catch((error: unknown) => error);
    expect(failure).toBeInstanceOf(HttpFailure);
    expect(failure).not.toHaveProperty('status');
    expect(sent).toEqual([]);
  });
});

describe('the tables', () => {
  it('have one request for each name, and a command for each request', () => {
    const rows = Object.values(REQUESTS);
    expect(rows.filter(row => !('command' in row) && row.vendor !== 'Nexa')).toEqual([]);
    expect(rows.filter(({ headers }) => !(headers in HEADERS))).toEqual([]);
    const names = rows.flatMap(row => ('call' in row ? row.call : []));
    expect(new Set(names).size).toBe(names.length);
  });

  it('fill every request completely', async () => {
    const names = [...JSON.stringify([REQUESTS, HEADERS]).matchAll(/\{\+?(?:body\.)?(\w+)[?|}]/g)].map(([, name]) => [name, 1]);
    const fields = Object.fromEntries(names) as Record<string, unknown>;
    const records = { body: {}, device: {}, user: {}, entity: {}, accessCode: {} };
    const params = { ...fields, url: 'pm.example.com', apiVersion: 9, body: { ...fields, ...records, more: tail`more`, state: 'AWAY', email: 'x' } };
    const unsent: string[] = [];
    for (const [name, row] of Object.entries(REQUESTS)) {
      if (row.vendor === 'Nexa') continue;
      const { sdk, sent } = recorder();
      await sdk.call(name as RequestName, params).catch(() => unsent.push(name));
      expect(JSON.stringify(sent), name).not.toMatch(/[{[]\w*[}\]]\/|undefined|null/);
    }
    expect(unsent).toEqual(['getRoles', 'getActionLog', 'getGroups', 'getConfig', 'getZonesPmax']);
  });

  it('give basic switches their values', async () => {
    const { sdk, sent } = recorder();
    const names = (Object.keys(REQUESTS) as RequestName[]).filter(name => 'whenEmpty' in REQUESTS[name]);
    for (const value of [undefined, 99]) for (const name of names) await sdk.call(name, { ...gateway, body: { panelId: 'P', intf_desc: 1, value } });
    const values = sent.map(({ body }) => (body as { json: { commandData: object[] } }).json.commandData[2]);
    expect(values).toEqual([{ value: 255 }, { value: 0 }, { value: 99 }, { value: 99 }]);
  });
});

/** None of these may compile. */
export const mistakes = (sdk: VendorFacade) => [
  // @ts-expect-error no hub
  () => sdk.getHubInfo({ token: 'T', body: { userId: 'A' } }),
  // @ts-expect-error an address that nobody encoded
  () => sdk.getHubInfo({ token: 'T', body: { ...hub, more: 'devices/7' } }),
  // @ts-expect-error nobody's panel
  () => sdk.getZones({ token: 'T', control_panel_mac: null }),
  // @ts-expect-error no token
  () => sdk.getZones({ control_panel_mac: '001D' }),
  // @ts-expect-error a misspelt method
  () => sdk.getZone(crow),
  // @ts-expect-error a misspelt field, so that the whole hub would be armed
  () => sdk.setStateAjax({ token: 'T', body: { userId: 'A', hubId: 'H', state: 'ARM', grupId: 1 } }),
];
