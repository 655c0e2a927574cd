// The PowerManage servers: three hosts, each with the versions of the interface that it offers.
import { powermanageOfHome } from '../home/powermanage.ts';
import { refuse, type Call, type Reply, type Service, type Surroundings } from '../service.ts';
import { table, type Answer, type Answers, type Request } from '../table.ts';
import { accountAnswers } from './accounts.ts';
import { cameraAnswers, fileAt } from './cameras.ts';
import { follow, snapshotOf, type Snapshot } from './house.ts';
import { panelAnswers } from './panel.ts';
import { Refusal } from './reply.ts';
import { securityAnswers } from './security.ts';
import type { Account, Panel, Server, Slot, State } from './state.ts';

/** An open panel and the user who opened it. */
export interface Visit {
  panel: Panel;
  slot: Slot;
}

/**
 * One object answers for all three hosts: the host picks the server, the path picks the version,
 * and the table of that version picks the answer. The answers get this object as `pm` and reach
 * the state through `inSession`, `onPanel` and `userOf`, which refuse by throwing; `handle` turns
 * a `Refusal` into a reply.
 */
export class PowerManage implements Service {
  readonly name = 'powermanage';
  readonly hosts: readonly string[];
  readonly state: State;
  readonly surroundings: Surroundings;
  readonly #versions: Record<string, (call: Call) => Reply | Promise<Reply>>;
  /** To tell what changed from outside. */
  #before: Snapshot;

  constructor(surroundings: Surroundings) {
    this.surroundings = surroundings;
    this.state = powermanageOfHome(surroundings.clock.now());
    this.hosts = Object.keys(this.state.servers);
    const answers: Answers = { ...accountAnswers(this), ...panelAnswers(this), ...securityAnswers(this), ...cameraAnswers(this) };
    // One table per version over the same answers. A version in a server's list needs its key
    // here, too, or `handle` finds nothing to call.
    this.#versions = Object.fromEntries(['9.0', '8.0', '4.0', '3.0'].map(version => [version, table('PowerManage', answers, version)]));
    this.#before = snapshotOf(this.state);
  }

  async handle(call: Call): Promise<Reply> {
    const server = this.serverOf(call);
    // `/rest_api/8.0/login` gives 8.0. A path without that beginning takes the last version in the
    // server's list, so the order of the list matters.
    const version = /^\/rest_api\/([^/]+)\//.exec(call.path)?.[1] ?? server.versions.at(-1)!;
    if (!server.versions.includes(version)) return refuse(404, { error: `Version ${version} is not offered here` });
    call.caller = this.#callerOf(call, server);
    try {
      // The `await` keeps a rejected answer inside this `try`. Without it a `Refusal` from an
      // asynchronous answer would pass the `catch`, and the snapshot would be taken before the
      // work is done.
      return fileAt(this.state, call.path) ?? (await this.#versions[version]!(call));
    } catch (error) {
      if (error instanceof Refusal) return error.reply;
      throw error;
    } finally {
      // Taken after refusals as well, so that what a request did itself isn't mistaken for a
      // change from outside.
      this.#before = snapshotOf(this.state);
    }
  }

  changed(): void {
    for (const server of Object.values(this.state.servers)) {
      // A test revokes all tokens by removing the list.
      server.userTokens ??= {};
      server.sessions ??= {};
    }
    // Needs the snapshot from before the change, so it runs before the next one is taken;
    // otherwise there would be no difference to follow.
    follow(this, this.#before);
    this.#before = snapshotOf(this.state);
  }

  now(): number {
    return this.surroundings.clock.now();
  }

  serverOf(call: Call): Server {
    return this.state.servers[hostOf(call)]!;
  }

  panelOf(call: Call, serial: string): Panel | undefined {
    const panel = this.state.panels[serial.toUpperCase()];
    // A panel that lives on another host counts as unknown here.
    return panel?.host === hostOf(call) ? panel : undefined;
  }

  /** For requests within an open panel. */
  inSession(answer: (visit: Visit, request: Request) => unknown): Answer {
    return request => ({ body: answer(this.#visitOf(request), request) ?? {} });
  }

  /** The same for what the panel itself must do. */
  onPanel(answer: (visit: Visit, request: Request) => unknown): Answer {
    return this.inSession((visit, request) => {
      if (!visit.panel.connected) throw new Refusal('PanelNotConnected', 400);
      return answer(visit, request);
    });
  }

  /** Whose user token the request carries. */
  userOf(request: Request): Account {
    const { userTokens, accounts } = this.serverOf(request);
    const account = accounts[userTokens[request.headers['user-token'] ?? ''] ?? ''];
    if (!account) throw new Refusal('WrongUserToken');
    return account;
  }

  #visitOf(request: Request): Visit {
    // Where users sign in, a wrong user token is refused before the session is looked at. Up to
    // version 4.0 the e-mail is `null` and must match a session opened without one.
    const email = signsIn(request) ? this.userOf(request).email : null;
    const session = this.serverOf(request).sessions[request.headers['session-token'] ?? ''];
    const panel = session && this.state.panels[session.panel];
    const slot = panel?.slots[session!.slot];
    // Who was removed doesn't go on in the name of whoever has the place now.
    if (!slot || session!.email !== email || (email && slot.email !== email)) throw new Refusal('SessionTokenNotFound');
    return { panel: panel!, slot };
  }

  /**
   * Names the caller without refusing anyone. A session on slot 0 of panel P without a linked user
   * gives "P user 1", as slots count from 0.
   */
  #callerOf({ headers }: Call, server: Server): string | undefined {
    const session = server.sessions[headers['session-token'] ?? ''];
    return (
      server.userTokens[headers['user-token'] ?? ''] ??
      (session && (this.state.panels[session.panel]?.slots[session.slot]?.email ?? `${session.panel} user ${session.slot + 1}`))
    );
  }
}

const hostOf = ({ host }: Call) => host.split(':')[0]!;

/** Up to version 4.0 a panel is opened with its user code alone. */
export const signsIn = ({ place }: Request) => Number(place['apiVersion']) > 4;

export const powermanage = (surroundings: Surroundings): PowerManage => new PowerManage(surroundings);
