/*
 * Answers the requests about panels: linking them to accounts, and reading or changing their name,
 * location, connection, maintenance, phones, troubles and events. `forAccount` and `forPanel` wrap
 * each handler and hand it the account or the access it works on. An account reaches a panel
 * through a binding in `panel_users`, and `bindingFor` checks the credentials both for a new
 * binding and for changed ones. Handlers change the shared state in place and write no events
 * themselves.
 */
import type { Answers } from '../table.ts';
import { forAccount, forPanel, orderingUser, plainMac, reach, Refusal, userWithCode, type Access } from './access.ts';
import { add, find, listOf, newestFirst, paged } from './lists.ts';
import type { Account, Binding, CrowState, Panel, Timer } from './state.ts';

const HOUR = 3_600_000;
const RECONNECTS_AFTER = 10_000;

interface PanelBody {
  name?: string;
  user_code?: string;
  control_panel?: { mac?: string; remote_access_password?: string; longitude?: number; latitude?: number };
}

export function panelAnswers(state: CrowState, clock: Timer): Answers {
  const change = forPanel(state, (access, request) => {
    const { name, control_panel: { longitude, latitude } = {} } = (request.body ?? {}) as PanelBody;
    // The name belongs to the account's binding, so other accounts keep their own name for the
    // same panel.
    if (name) access.binding.name = name;
    // Checking the type instead of the truth lets a coordinate of 0 through. Unless both are
    // numbers, neither is stored.
    if (typeof longitude === 'number' && typeof latitude === 'number') Object.assign(access.panel, { longitude, latitude });
    return { body: panelRecord(access) };
  });
  const info = (module: keyof Panel['modules']) => forPanel(state, ({ panel }) => ({ body: panel.modules[module] }));
  return {
    getPanelsCrow: forAccount(state, (account, request) => paged(request, panelsOf(state, account).map(panelRecord))),
    getPanelById: forPanel(state, access => ({ body: panelRecord(access) })),
    AddPanelCrow: forAccount(state, (account, request) => {
      // The credentials are checked before the duplicate, and the binding is stored only after
      // both checks have passed.
      const binding = bindingFor(state, account, (request.body ?? {}) as PanelBody);
      if (panelsOf(state, account).some(({ mac }) => mac === binding.mac))
        throw new Refusal(400, { control_panel: { mac: ['This panel already exists in your account.'] } });
      const bindingId = add(state.panel_users, binding);
      return { status: 201, body: panelRecord({ account, mac: binding.mac, panel: state.panels[binding.mac]!, binding, bindingId }) };
    }),
    modifyCrowPanelUser: forAccount(state, (account, request) => {
      const binding = find(state.panel_users, request.place['user_id']);
      if (binding.account !== account.email) throw new Refusal(404, 'Not found.');
      try {
        // The stored name stands in for one missing from the body, which `bindingFor` would
        // refuse. Only the three credentials are copied back, so a name in the body does not
        // rename anything.
        const { user, user_code, remote_access_password } = bindingFor(state, account, { name: binding.name, ...(request.body as PanelBody) }, binding.user);
        Object.assign(binding, { user, user_code, remote_access_password });
      } catch {
        // Whichever check failed, the reply is the same one about the code.
        throw new Refusal(400, { user_code: ['Invalid access code'] });
      }
      return { body: { id: Number(request.place['user_id']), ...binding } };
    }),
    UpdatePanelNameCrow: change,
    UpdatePanelLocationCrow: change,
    deletePanel: forPanel(state, ({ bindingId }) => {
      // Removes only this account's binding; the panel itself and the bindings of other accounts
      // stay.
      delete state.panel_users[bindingId];
      return { status: 204 };
    }),

    getConnection: forPanel(state, ({ panel }) => ({ body: { connected: panel.state !== 'OFFLINE' } })),
    deletePanelConnection: forPanel(state, ({ panel }) => {
      panel.state = 'OFFLINE';
      // The reply does not wait for this. The panel goes back online by itself, whatever its state
      // is by then.
      clock.after(RECONNECTS_AFTER, () => (panel.state = 'ONLINE'));
      return { status: 204 };
    }),
    getMaintenanceInfo: forPanel(state, ({ panel }) => ({ body: maintenance(panel, clock) })),
    setMaintenance: forPanel(state, ({ panel }) => {
      // Asking again while access is still allowed starts the 24 hours afresh.
      panel.maintenance_until = new Date(clock.now() + 24 * HOUR).toISOString();
      return { status: 201, body: maintenance(panel, clock) };
    }),
    deleteMaintenance: forPanel(state, ({ panel }) => {
      panel.maintenance_until = null;
      return { status: 204 };
    }),
    getCommunicationDects: forPanel(state, ({ panel }) => ({ body: { phone: panel.phone } })),
    updateCommunicationDects: forPanel(state, (access, { body }) => {
      const { phone } = (body ?? {}) as { phone?: string[] };
      // All slots must be sent, unused ones as empty texts. A number may start with a plus,
      // followed by 3 to 18 digits or spaces: `+12 345` passes, `12` does not. Nothing is stored
      // until the right to change it is checked as well.
      if (phone?.length !== access.panel.phone.length || !phone.every(number => /^(\+?[\d ]{3,18})?$/.test(number)))
        throw new Refusal(400, { phone: ['Enter valid phone numbers.'] });
      reach(access);
      if (!orderingUser(access).can_edit_all_users) throw new Refusal(406, 'You have no right to change the phone numbers.');
      access.panel.phone = phone;
      return { body: { phone } };
    }),
    getEthernetInfo: info('ethernet'),
    getWifiInfo: info('wifi'),
    getGsmInfo: info('gsm'),
    getTroublesCrow: forPanel(state, ({ panel }) => ({ body: panel.troubles })),
    deleteTroubles: forPanel(state, access => {
      reach(access);
      // Keeps the keys and sets them to false, so that the list of possible troubles survives the
      // reset.
      access.panel.troubles = Object.fromEntries(Object.keys(access.panel.troubles).map(key => [key, false]));
      return { status: 204 };
    }),
    getEvents: forPanel(state, ({ panel }, request) => paged(request, newestFirst(listOf(panel.events)))),
  };
}

function panelsOf(state: CrowState, account: Account): Access[] {
  // Taking `id` out copies each binding, so the results are for reading: a change to their
  // `binding` would not reach `panel_users`. Bindings whose panel does not exist are left out.
  return listOf(state.panel_users).flatMap(({ id, ...binding }) => {
    const panel = state.panels[binding.mac];
    return panel && binding.account === account.email ? [{ account, mac: binding.mac, panel, binding, bindingId: id }] : [];
  });
}

function panelRecord({ mac, panel, binding, bindingId }: Access): object {
  const { state, version, latitude, longitude } = panel;
  const { name, user_code, remote_access_password } = binding;
  // `panel_user` is the id of the binding, not that of a user on the panel. It is the id that
  // `modifyCrowPanelUser` expects as `user_id`.
  return { mac, name, state, version, latitude, longitude, panel_user: bindingId, user_code, remote_access_password };
}

/** Only who knows the panel's password and a user code may use it. */
function bindingFor(state: CrowState, account: Account, { name, user_code, control_panel }: PanelBody, own?: number): Binding {
  // The checks run in the order MAC, password, code, name, and the first that fails decides the
  // reply. The result is a new object; storing it is up to the caller.
  const mac = plainMac(control_panel?.mac);
  const panel = state.panels[mac];
  if (!panel) throw new Refusal(400, { control_panel: { mac: ['Invalid MAC address.'] } });
  if (control_panel?.remote_access_password !== panel.remote_access_password) {
    throw new Refusal(400, { control_panel: { remote_access_password: ['Wrong remote access password.'] } });
  }
  const user = userWithCode(panel, user_code, account, own);
  // Compared with undefined because the user is a number, and an id of 0 would count as false.
  if (user === undefined) throw new Refusal(400, { control_panel: {}, user_code: ['Invalid access code'] });
  if (!name) throw new Refusal(400, { control_panel: {}, name: ['This field is required.'] });
  return { account: account.email, mac, name, user, user_code: user_code!, remote_access_password: panel.remote_access_password };
}

function maintenance(panel: Panel, clock: Timer): Pick<Panel, 'maintenance_until'> {
  const { maintenance_until } = panel;
  // Access that has run out reads as null, though the stored time stays. With an end at 12:00 it
  // is null from 12:00 sharp.
  return { maintenance_until: maintenance_until && Date.parse(maintenance_until) > clock.now() ? maintenance_until : null };
}
