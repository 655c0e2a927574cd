import { refuse, type Call, type Reply } from '../service.ts';
import type { Answer, Request } from '../table.ts';
import type { Account, Binding, CrowState, Panel, PanelUser } from './state.ts';

/** Ends the request with a refusal; the app looks for these words. */
export class Refusal extends Error {
  readonly reply: Reply;

  constructor(status: number, words: string | object) {
    super('refused');
    this.reply = refuse(status, typeof words === 'string' ? { detail: words, message: words } : words);
  }
}

export interface Access {
  account: Account;
  mac: string;
  panel: Panel;
  binding: Binding;
  bindingId: number;
}

export const plainMac = (mac: unknown): string =>
  String(mac ?? '')
    .replaceAll(':', '')
    .toUpperCase();

export function accountOf(state: CrowState, call: Call): Account | undefined {
  const token = tokenOf(call);
  return token ? Object.values(state.accounts).find(({ tokens }) => tokens?.includes(token)) : undefined;
}

export const tokenOf = (call: Call): string | undefined => /^Bearer (.+)$/.exec(call.headers['authorization'] ?? '')?.[1];

export function forAccount(state: CrowState, answer: (account: Account, request: Request) => Reply): Answer {
  return request => answer(signedIn(state, request), request);
}

/** For requests below `/panels/{mac}/`: the panel must be one of the account's. */
export function forPanel(state: CrowState, answer: (access: Access, request: Request) => Reply): Answer {
  return request => answer(accessTo(state, signedIn(state, request), request.place['control_panel_mac']), request);
}

function signedIn(state: CrowState, call: Call): Account {
  const account = accountOf(state, call);
  if (!account) throw new Refusal(401, 'Authentication credentials were not provided or have expired.');
  return account;
}

function accessTo(state: CrowState, account: Account, macInPath: unknown): Access {
  const mac = plainMac(macInPath);
  const found = Object.entries(state.panel_users).find(([, binding]) => binding.account === account.email && binding.mac === mac);
  const panel = state.panels[mac];
  if (!found || !panel) throw new Refusal(404, 'Not found.');
  return { account, mac, panel, binding: found[1], bindingId: Number(found[0]) };
}

/** The panel's user as whom the account gives orders, as far as the credentials that it has stored are still right. */
export function orderingUser({ panel, binding }: Access): PanelUser {
  const user = panel.users[binding.user];
  if (user?.user_code !== binding.user_code || panel.remote_access_password !== binding.remote_access_password) throw new Refusal(403, WRONG_CREDENTIALS);
  return user;
}

/** The panel's user whose code came with the request; it confirms changes of the configuration. */
export function confirmingUser(access: Access, request: Request): { id: number; user: PanelUser } {
  const id = userWithCode(access.panel, request.headers['x-crow-cp-user'], access.account, access.binding.user);
  if (id === undefined) throw new Refusal(403, WRONG_CREDENTIALS);
  return { id, user: access.panel.users[id]! };
}

const WRONG_CREDENTIALS = 'Wrong credentials provided to CP';

/** Several people may have chosen the same code: then it is the account's own user, if there is one. */
export function userWithCode(panel: Panel, code: unknown, account: Account, own?: number): number | undefined {
  const ids = Object.keys(panel.users)
    .filter(id => code && panel.users[id]!.user_code === String(code))
    .map(Number);
  return ids.find(id => id === own) ?? ids.find(id => panel.users[id]!.name === nameOf(account)) ?? ids[0];
}

/** The panel has to be reached for it. */
export function reach({ panel }: Access): void {
  if (panel.state === 'OFFLINE') throw new Refusal(504, 'The control panel does not answer.');
}

/** As the event log names the person. */
export const nameOf = ({ first_name, last_name }: Account): string => `${first_name} ${last_name}`.trim();
