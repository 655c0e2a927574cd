// `tycoRequests`: who may use a PowerManage panel. It works on the servers' own user slots.
import { isExpected, isOwner, usersOf } from '../backend/system-rules.ts';
import type { Claims } from '../backend/tokens.ts';
import { entriesOf, isMember } from '../backoffice/members.ts';
import type { PowerManage } from '../powermanage/powermanage.ts';
import { Refusal, textOf, tryIt } from '../powermanage/reply.ts';
import type { Account, Panel, Server, Slot } from '../powermanage/state.ts';
import { refuse, type Reply, type Surroundings } from '../service.ts';
import type { CloudFunction } from './functions.ts';

/**
 * Counts the master user's place, so slots run from 0 to 7.
 */
const MOST_SLOTS = 8;
const RESERVED_CODES = ['0000', '9999'];

interface Request {
  body: Record<string, unknown>;
  panel: Panel;
  caller: Claims;
  surroundings: Surroundings;
}

/** What anybody may ask about a server. */
const ABOUT_SERVER: Record<string, (server: Server, body: unknown) => object> = {
  GET_SERVER_VERSIONS: ({ versions }) => ({ rest_versions: versions }),
  // An address without an account gives an empty list with count 0, not an error.
  GET_INTERACTIVE_USER: ({ accounts }, body) => listOf([accounts[textOf(body, 'email').toLowerCase()]]),
};

/** What can be done with a panel. */
const ON_PANEL: Record<string, (request: Request) => object> = {
  GET_INTERACTIVE_USERS: ({ panel, surroundings }) => {
    const { accounts } = serversOf(surroundings).state.servers[panel.host]!;
    return listOf(Object.values(panel.slots).map(({ email }) => accounts[email ?? '']));
  },

  GET_PARTITIONS: ({ panel }) => ({ data: { partitions: Object.values(panel.partitions).map(({ id, name }) => ({ id, name })) } }),

  PROVIDE_CONFIG: ({ panel }) => {
    if (!panel.connected) throw new Refusal('waitForConfigApply');
    return {};
  },

  CLEAR_ALL_USER_SLOTS: ({ panel }) => {
    if (!panel.connected) throw new Refusal('waitForConfigApply');
    // Takes out the master user's slot as well.
    panel.slots = {};
    return {};
  },

  CREATE_SLOTS_FOR_USERS: ({ panel, body }) => {
    // Works on a copy, so that a refusal halfway through the list leaves the panel as it was.
    const slots = { ...panel.slots };
    const assignedUsers = (body['users'] as Record<string, unknown>[]).map(user => {
      const userCode = textOf(user, 'userCode');
      // Checked against the copy, which holds the places given so far. Two users in one request
      // therefore can't get the same code.
      checkCode({ ...panel, slots }, userCode);
      // The first place is the master user's.
      const free = Array.from({ length: MOST_SLOTS }, (_, index) => index).find(index => !slots[index] && (index > 0 || user['owner']));
      // Compared with undefined because 0 is a valid place. Somebody who is no owner is refused
      // once slots 1 to 7 are taken, even if 0 is free.
      if (free === undefined) throw new Refusal('Not enough free slot');
      // The name counts from one: slot 0 becomes "User 1". The address stays null until somebody
      // links the slot with ADD_USER_TO_PANEL.
      slots[free] = { userCode, name: `User ${free + 1}`, email: null, partitions: user['partitions'] as number[], mailMode: 0 };
      return { userSlot: free };
    });
    panel.slots = slots;
    return { assignedUsers };
  },

  ADD_USER_TO_PANEL: ({ panel, body, caller, surroundings }) => {
    const email = caller.email!;
    // There are two ways to join: with a `slotId` for a place that is already known, or, without
    // one, with the user code that is stored in the slot.
    const byCode = body['slotId'] === undefined;
    const [index, slot] =
      Object.entries(panel.slots).find(([index, { userCode }]) => (byCode ? userCode === body['userCode'] : index === String(body['slotId']))) ?? [];
    // Attempts are counted for codes, not for slot ids. This has to come before the check below,
    // which would otherwise throw before a wrong code was recorded.
    if (byCode) tryIt(panel.failures, surroundings.clock.now(), !!slot, { wrong: 'No slot found', blocked: 'LoginTemporaryBlocked' });
    if (!slot) throw new Refusal('No slot found');
    // A slot belongs to one address, and an address has at most one slot on a panel.
    if (slot.email || Object.values(panel.slots).some(other => other.email === email)) throw new Refusal('Already linked');
    const { firstname, lastname } = surroundings.backend.documents.get(`Authentications_v2/${caller.sub}`) ?? {};
    // Without a first or last name on record, the address serves as the name.
    Object.assign(slot, { email, name: `${firstname ?? ''} ${lastname ?? ''}`.trim() || email });
    // Whoever joins by code also gets an entry in the back office's record, with the place found
    // here; joining by slot changes the panel alone.
    if (byCode) addMember(surroundings, panel, caller, { firstname, lastname, userCode: slot.userCode, userSlot: Number(index), partitions: slot.partitions });
    return {};
  },

  REMOVE_USER_FROM_PANEL: ({ panel, body }) => {
    if (!panel.connected) throw new Refusal('Failed to upload user slot configuration');
    // Removing a slot that is already empty succeeds too.
    delete panel.slots[String(body['slotId'])];
    return {};
  },

  UPDATE_USER_CODE: ({ panel, body }) => {
    const slot = panel.slots[String(body['userSlot'])];
    if (!slot) throw new Refusal('No slot found');
    // The slot's present code counts as taken, so "changing" to the same code is refused.
    checkCode(panel, textOf(body, 'newUserCode'));
    slot.userCode = textOf(body, 'newUserCode');
    return {};
  },
};

/**
 * Questions about a server are answered first and need no sign-in. For a panel the caller must be
 * signed in with an address, then be allowed the action, and only then is it checked that the
 * panel exists.
 */
export const tycoRequests: CloudFunction = (call, surroundings) => {
  const body = (call.body ?? {}) as Record<string, unknown>;
  const action = textOf(body, 'action');
  const { servers, panels } = serversOf(surroundings).state;
  const aboutServer = ABOUT_SERVER[action];
  if (aboutServer) {
    const server = servers[textOf(body, 'server')];
    return server ? succeed(aboutServer(server, body)) : refuse(404, { data: null, error: 'Server not found' });
  }
  const onPanel = ON_PANEL[action];
  if (!onPanel) return refuse(400, { data: null, error: 'Unknown action' });
  const caller = surroundings.backend.userOf(call.headers['authorization']);
  if (!caller?.email) return refuse(401, { data: null, error: 'Unauthorized' });
  if (!isAllowed(surroundings, caller, body)) return refuse(403, { data: null, error: 'Forbidden' });
  const panel = panels[serialOf(body)];
  try {
    // `server` may be left out; if it is given, it has to be the one that hosts the panel.
    if (!panel || (body['server'] && body['server'] !== panel.host)) throw new Refusal('getUntId');
    return succeed(onPanel({ body, panel, caller, surroundings }));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // Apart from ADD_USER_TO_PANEL, a refusal by the panel comes with status 200, so callers must
    // look at `error` and not just at the status. Errors of other kinds are passed on.
    return refuse(action === 'ADD_USER_TO_PANEL' ? 400 : 200, { data: null, error: error.message });
  }
};

const succeed = (result: object): Reply => ({ body: { data: { status: 'success', ...result }, error: null } });
const serversOf = (surroundings: Surroundings) => surroundings.service<PowerManage>('powermanage');
/**
 * Serial numbers are compared in capitals, so 'ab12' finds the panel 'AB12'.
 */
const serialOf = (body: unknown) => textOf(body, 'panelId').toUpperCase();

function listOf(accounts: (Account | undefined)[]): object {
  // Slots without an account are dropped here, and `count` covers the rows that remain.
  const rows = accounts.flatMap(account => (account ? { pru_email: account.email, pru_status: account.status } : []));
  return { data: { count: rows.length, rows } };
}

/**
 * Requires four digits that are neither reserved nor in use, and a connected panel: '1234' passes
 * if it is free, while '123' and '0000' fail. The reasons share one message, so callers can't tell
 * them apart.
 */
function checkCode({ connected, slots }: Panel, code: string): void {
  const isTaken = Object.values(slots).some(({ userCode }: Slot) => userCode === code);
  if (!connected || isTaken || !/^\d{4}$/.test(code) || RESERVED_CODES.includes(code)) throw new Refusal('Failed to upload user slot configuration');
}

// ── The back office's records ───────────────────────────────────────────────────────────────────────────────────────

const systemOf = ({ backend }: Surroundings, serial: string) => backend.documents.list('Systems').find(({ serialNumber }) => serialNumber === serial);

/** Owners, and users of the older app at panels that nobody has taken over yet; of the others, who reads or has a place there. */
function isAllowed(surroundings: Surroundings, caller: Claims, body: Record<string, unknown>): boolean {
  const action = textOf(body, 'action');
  const isJoining = action === 'ADD_USER_TO_PANEL';
  // People can join a panel under their own address only, so the one in the body must match the
  // token's.
  if (isJoining && textOf(body, 'email').toLowerCase() !== caller.email) return false;
  if (isJoining && body['slotId'] === undefined) return true; // who knows a user code of the panel
  const serial = serialOf(body);
  const system = systemOf(surroundings, serial);
  const { documents } = surroundings.backend;
  // Without a system record, the older app's list of panels decides, and it allows any action that
  // gets this far.
  if (!system) return documents.list('Norvane1Users').some(user => user['email'] === caller.email && (user['panelIds'] as string[]).includes(serial));
  if (isOwner({ user: caller }, system)) return true;
  if (!isExpected({ user: caller }, system)) return false;
  // The number check keeps a missing slot from matching an entry that has no `userSlot` either.
  const isOwnPlace = (slot: unknown) => typeof slot === 'number' && usersOf(system).some(({ email, userSlot }) => email === caller.email && userSlot === slot);
  if (isJoining || action === 'REMOVE_USER_FROM_PANEL') return isOwnPlace(body['slotId']);
  if (action === 'UPDATE_USER_CODE') return isOwnPlace(body['userSlot']);
  // What is left for people who aren't owners is reading; PROVIDE_CONFIG, for example, is refused.
  return action.startsWith('GET_');
}

function addMember(surroundings: Surroundings, panel: Panel, { sub, email }: Claims, details: object): void {
  const system = systemOf(surroundings, panel.serial);
  // A panel without a system keeps the new link in its slot, and there is no record to extend.
  if (!system) return;
  const isOwn = (entry: unknown) => isMember(entry) && entry.email === email;
  const [own, others] = [entriesOf(system).find(isOwn), entriesOf(system).filter(entry => !isOwn(entry))];
  // The order of the spreads decides: the defaults come first, an existing entry overrides them,
  // and the fresh details override both. Somebody listed with `owner: true` thus stays an owner.
  // The Set keeps an address from being listed twice in `activeUsers`, which is also the list that
  // opens the Z-Wave gateway to its members.
  surroundings.backend.documents.set(`Systems/${system['id']}`, {
    ...system,
    users: [...others, { owner: false, panelName: '', ...(own as object), email, emailStatus: 'Active', id: sub, ...details }],
    activeUsers: [...new Set([...((system['activeUsers'] ?? []) as string[]), email])],
  });
}
