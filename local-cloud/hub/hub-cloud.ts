// What every request to the hub cloud shares: who asks, about which hub, and whether they may.
import { randomBytes } from 'node:crypto';
import type { Call, Surroundings } from '../service.ts';
import type { Answer, Request } from '../table.ts';
import { isDisarmed } from './arming-state.ts';
import type { Permission } from './permissions.ts';
import type { Account, Hub, HubState, LogEntry, Member, Session } from './state.ts';

export type Body = Record<string, unknown>;

/** Pages recognise refusals by their words. */
export class Refusal extends Error {
  readonly status: number;
  readonly body: object;

  constructor(status: number, message: string, errors?: object[]) {
    super(message);
    this.status = status;
    this.body = { message, ...(errors && { errors }) };
  }
}

export const notFound = (objectType: string, objectId: string): Refusal => new Refusal(404, 'Validation error', [{ objectType, objectId, error: 'not_found' }]);

/** A request about a hub, by someone who is on it. */
export interface Visit {
  account: Account;
  session: Session;
  hub: Hub;
  member: Member;
  place: Request['place'];
  query: URLSearchParams;
  body: Body;
}

interface Needs {
  permission?: Permission;
  /** Commands only need the connection to the hub; settings also need it to be disarmed. */
  hub?: 'online' | 'disarmed';
}

export class HubCloud {
  readonly state: HubState;
  readonly #surroundings: Surroundings;

  constructor(surroundings: Surroundings, state: HubState) {
    this.#surroundings = surroundings;
    this.state = state;
  }

  now(): number {
    return this.#surroundings.clock.now();
  }

  later(milliseconds: number, run: () => void): void {
    this.#surroundings.clock.after(milliseconds, run);
  }

  /** Sends a code by text message or mail. */
  sendCode(to: string, code: string): void {
    this.#surroundings.send({ from: 'hub', to, text: `Your activation code is ${code}`, code });
  }

  sendMail(to: string, text: string): void {
    this.#surroundings.send({ from: 'hub', to, text });
  }

  /** The answer to a request about a hub. What `run` returns is the reply's body. */
  inHub(needs: Needs, run: (visit: Visit) => unknown): Answer {
    return async request => ({ body: await run(this.#visit(request, needs)) });
  }

  signedIn(call: Call): { account: Account; session: Session } {
    const session = this.state.sessions[call.headers['x-session-token'] ?? ''];
    const account = session && session.expires > this.now() ? this.state.accounts[session.userId] : undefined;
    if (!account) throw new Refusal(401, 'User is not authorized');
    return { account, session: session! };
  }

  #visit(request: Request, { permission, hub: wanted }: Needs): Visit {
    const { account, session } = this.signedIn(request);
    const { userId, hubId = '' } = request.place;
    if (userId !== account.id) throw new Refusal(403, 'Forbidden');
    if (!/^[0-9A-F]{8}$/i.test(hubId)) throw new Refusal(400, 'Malformed Object id');
    const hub = this.state.hubs[hubId.toUpperCase()];
    const member = hub?.users[account.id];
    if (!hub || !member) throw notFound('HUB', hubId);
    if (permission && !member.permissions.includes(permission)) throw new Refusal(403, 'Forbidden');
    if (wanted && !hub.record.activeChannels.length) throw new Refusal(409, 'RECEIVER_OFFLINE');
    if (wanted === 'disarmed' && !isDisarmed(hub)) throw new Refusal(409, 'WRONG_STATE');
    return { account, session, hub, member, place: request.place, query: request.query, body: (request.body ?? {}) as Body };
  }

  log(hub: Hub, entry: Omit<LogEntry, 'timestamp'>): LogEntry {
    const noted = { timestamp: this.now(), ...entry };
    hub.logs[Number(Object.keys(hub.logs).at(-1) ?? 0) + 1] = noted;
    return noted;
  }
}

/** An id like the cloud's own: eight upper-case hexadecimal digits. */
export const newId = (): string => randomBytes(4).toString('hex').toUpperCase();

/** A record that must be there. */
export function found<T>(records: Record<string, T>, id: string | undefined, objectType: string): T {
  const record = Object.hasOwn(records, id ?? '') ? records[id!] : undefined;
  if (!record) throw notFound(objectType, id ?? '');
  return record;
}
