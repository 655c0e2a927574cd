/*
 * Answers the requests about the people around a panel: its users, the accounts linked to it and
 * the recipients of its mails. Changes to users first pass `confirmed`, which calls `reach` and
 * then finds the user who confirms the request; that user's rights decide whether the change goes
 * on. `fieldsOf` then filters and checks the body before anything is stored. Replies with users go
 * through `withoutCode`.
 */
import type { Answers, Request } from '../table.ts';
import { confirmingUser, forPanel, reach, Refusal, type Access } from './access.ts';
import { add, find, listOf, paged } from './lists.ts';
import type { CrowState, PanelUser, Recipient } from './state.ts';

const NO_RIGHT = 'You have no right to change this user.';
const FILTERS = ['troubles', 'arm', 'alarm', 'information', 'configuration', 'take_picture', 'user_association', 'all'];

/** The panel's users, the accounts that may use it, and who gets its mails. */
export function peopleAnswers(state: CrowState): Answers {
  return {
    getUsersCrow: forPanel(state, ({ panel }) => ({ body: listOf(panel.users).map(withoutCode) })),
    addUser: forPanel(state, (access, request) => {
      const { user: by } = confirmed(access, request);
      // Adding needs the right to edit all users; `can_edit_himself` is not enough, as there is no
      // own record to edit yet.
      if (!by.can_edit_all_users) throw new Refusal(406, NO_RIGHT);
      const user = { ...NEW_USER, ...fieldsOf(request, ['name', 'user_code']) };
      // `pendant_allow` follows from `pendant_id`. `fieldsOf` drops it from the body, so a request
      // cannot set it directly.
      const id = add(access.panel.users, { ...user, pendant_allow: Boolean(user.pendant_id) });
      return { status: 201, body: withoutCode({ id, ...access.panel.users[id]! }) };
    }),
    updateUser: forPanel(state, (access, request) => {
      const [id, user] = changeable(access, request);
      // `fieldsOf` throws before the assignment starts, so a refused body leaves the user as it
      // was. Fields that are not sent keep their values.
      Object.assign(user, fieldsOf(request));
      user.pendant_allow = Boolean(user.pendant_id);
      return { body: withoutCode({ id, ...user }) };
    }),
    deleteUser: forPanel(state, (access, request) => {
      const [id] = changeable(access, request);
      delete access.panel.users[id];
      return { status: 204 };
    }),
    getPanelUsers: forPanel(state, ({ mac }, request) => {
      const bindings = listOf(state.panel_users).filter(binding => binding.mac === mac);
      const accounts = bindings.map(({ id, name, account }) => {
        // Each binding must name an existing account; taking fields out of undefined would throw
        // here. The `id` in the result is the binding's, not that of a panel user.
        const { email, first_name, last_name } = state.accounts[account]!;
        return { id, name, user: { username: email, email, first_name, last_name } };
      });
      return paged(request, accounts, 100);
    }),

    CrowGetNotificationsByEmail: forPanel(state, ({ panel }, request) => paged(request, listOf(panel.recipients), 100)),
    CrowGetEmailById: forPanel(state, ({ panel }, { place }) => ({ body: { id: Number(place['output_id']), ...find(panel.recipients, place['output_id']) } })),
    AddEmailCrow: forPanel(state, ({ panel }, request) => {
      const key = String((request.body as Partial<Recipient> | undefined)?.key ?? '').trim();
      if (!EMAIL.test(key)) throw new Refusal(400, 'Enter a valid email address.');
      // Compared after trimming, so spaces around an address do not make it a new one.
      if (Object.values(panel.recipients).some(recipient => recipient.key === key)) throw new Refusal(400, 'This address gets notifications already.');
      // A new recipient starts with alarms only: `alarm` is true, the other filters are false.
      const recipient = { key, notifications_filter: Object.fromEntries(FILTERS.map(name => [name, name === 'alarm'])), receive_pictures: false };
      return { status: 201, body: { id: add(panel.recipients, recipient), ...recipient } };
    }),
    UpdateNotificationsByEmailCrow: forPanel(state, ({ panel }, { place, body }) => {
      const recipient = find(panel.recipients, place['output_id']);
      const { key, notifications_filter, receive_pictures } = body as Recipient;
      // The filters are merged, so a body with only `arm` leaves the rest alone.
      // `receive_pictures` is not: leaving it out turns it off.
      Object.assign(recipient, {
        key,
        notifications_filter: { ...recipient.notifications_filter, ...notifications_filter },
        receive_pictures: receive_pictures === true,
      });
      return { body: { id: Number(place['output_id']), ...recipient } };
    }),
    DeleteEmailCrow: forPanel(state, ({ panel }, { place }) => {
      // Called for its 404, since `delete` on a missing key would pass silently.
      find(panel.recipients, place['output_id']);
      delete panel.recipients[place['output_id']!];
      return { status: 204 };
    }),
  };
}

export const EMAIL = /^[^@\s]+@[^@\s]+\.[^@\s]+$/;

/**
 * Serves twice: as the defaults of a new user, who may do nothing but `remote`, and through its
 * keys as the list of fields that requests may set. A key added here can be written by requests
 * too.
 */
const NEW_USER: PanelUser = {
  name: '',
  user_code: '',
  remote: true,
  arm: false,
  stay: false,
  disarm: false,
  disarm_stay: false,
  can_edit_himself: false,
  can_edit_all_users: false,
  areas: [],
};

/** Codes only go in, never out. */
const withoutCode = ({ user_code: _, ...user }: PanelUser & { id: number }) => user;

function confirmed(access: Access, request: Request): { id: number; user: PanelUser } {
  reach(access);
  return confirmingUser(access, request);
}

/** The addressed user, if the person with the confirming code may change it. */
function changeable(access: Access, request: Request): [id: number, user: PanelUser] {
  const user = find(access.panel.users, request.place['output_id']);
  const id = Number(request.place['output_id']);
  const by = confirmed(access, request);
  // With only `can_edit_himself`, user 3 may change user 3 but not user 4. An unknown user has
  // already ended in a 404 before the code is asked for.
  if (!by.user.can_edit_all_users && !(by.user.can_edit_himself && by.id === id)) throw new Refusal(406, NO_RIGHT);
  return [id, user];
}

function fieldsOf(request: Request, required: string[] = []): Partial<PanelUser> {
  const body = (request.body ?? {}) as Record<string, unknown>;
  // An empty value counts as missing too, so a new user cannot have an empty name.
  const missing = required.find(name => !body[name]);
  if (missing) throw new Refusal(400, { [missing]: ['This field is required.'] });
  if ('user_code' in body && !/^\d{4,8}$/.test(String(body['user_code']))) throw new Refusal(400, { user_code: ['Enter 4 to 8 digits.'] });
  const known = [...Object.keys(NEW_USER), 'pendant_id', 'phone_number'];
  // Unknown fields are dropped without an error, among them an `id` in the body.
  return Object.fromEntries(Object.entries(body).filter(([name]) => known.includes(name)));
}
