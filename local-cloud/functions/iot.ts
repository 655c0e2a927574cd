// `iotRequests`: hands a command to the Z-Wave gateway of a panel. The gateway answers later, in the mirror of its devices.
import { randomUUID } from 'node:crypto';
import type { Data } from '../backend/values.ts';
import { newPlug, reportTime, type AnswersAfter } from '../home/zwave.ts';
import { refuse, type Reply, type Surroundings } from '../service.ts';
import type { CloudFunction } from './functions.ts';

/**
 * How long an awake node takes to answer, and also how long a removed device stays in the mirror
 * after its removal was reported.
 */
const ANSWER_MS = 700;
/** Until a sleeping node listens, or one that is gone is given up. */
const WAKE_UP_MS = 4000;
/** Until somebody has pressed the button of the device to add or remove. */
const BUTTON_MS = 4000;
const INSTALL_MS = 4000;
/**
 * The lock mode that means locked: `obey` answers it with cond '1', and any other mode with '3'.
 */
const SECURED = 255;

interface Command {
  action: string;
  gatewayId: string;
  commandPath?: string;
  commandData?: object[];
  deviceId?: string;
}

/**
 * A device as the mirror holds it. A `failed` node carries out no orders and is the only kind that
 * `#removeFailed` takes out. `answersAfter` replaces the usual delay; with 'never' an order to the
 * node gets no report.
 */
interface Node extends Data {
  id: string;
  removed: boolean;
  data: { id: string; failed?: boolean; answersAfter?: AnswersAfter; endpoints: { interfaces: Record<string, Interface> }[] };
}

interface Interface {
  id: string;
  zwif_switch_get_passiv?: { switch: { state: string; utime: string } };
  zwif_dlck_get_passiv?: { dlck_op: { mode: string; cond: string; utime: string } };
}

/**
 * The order of the checks matters. Membership comes before the record, so outsiders get the same
 * 403 whether or not the gateway exists. Installing comes before the record check because it is
 * what creates the record; every other action needs a connected gateway.
 */
export const iotRequests: CloudFunction = (call, surroundings) => {
  const user = surroundings.backend.userOf(call.headers['authorization']);
  if (!user) return refuse(401, { error: 'Unauthenticated' });
  const command = (call.body ?? {}) as Command;
  const gateway = new Gateway(surroundings, String(command.gatewayId));
  if (!gateway.isOpenTo(user.email ?? '')) return refuse(403, { error: 'Permission denied' });
  if (command.action === 'ZWAVE_INSTALL') return gateway.install();
  const record = gateway.record();
  if (!record) return refuse(404, { error: `5 NOT_FOUND: A device with the name '${command.gatewayId}' does not exist.` });
  if (!record['connected']) return refuse(503, { error: `The gateway ${command.gatewayId} is not connected.` });
  return gateway.start(command);
};

/**
 * Keeps nothing between requests but the id: the gateway's state lives in the documents. Work that
 * is put off therefore reads the record or the nodes again when its time comes, instead of relying
 * on what it saw at the start.
 */
class Gateway {
  readonly #surroundings: Surroundings;
  readonly #id: string;

  constructor(surroundings: Surroundings, id: string) {
    this.#surroundings = surroundings;
    this.#id = id;
  }

  isOpenTo(email: string): boolean {
    const systems = Object.entries(this.#surroundings.backend.documents.all()).filter(([path]) => path.startsWith('Systems/'));
    // A system with serial number 'ABC' belongs to gateway 'gw-ABC', and the address must be among
    // its active users.
    return systems.some(([, system]) => `gw-${system['serialNumber']}` === this.#id && (system['activeUsers'] as string[]).includes(email));
  }

  record(): Data | undefined {
    return this.#surroundings.backend.documents.get(`ZwaveData/${this.#id}`);
  }

  /** Panels come without a gateway; one is installed a while after somebody asked for it. */
  install(): Reply {
    const save = (installed: boolean) => {
      const installationStatus = { installed, inProgress: false, pending: !installed, error: false };
      // `operation: null` stands before the spread, so it is just a default for a new record,
      // while the fields after the spread overwrite what was there. The record is saved twice:
      // pending and unconnected at once, then installed and connected.
      this.#save('', { operation: null, ...this.record(), id: this.#id, connected: installed, installationStatus });
    };
    save(false);
    this.#later(INSTALL_MS, () => save(true));
    return { body: { data: { status: 'success' } } };
  }

  /**
   * The reply says no more than that the request was accepted. Its `id` comes back in the event
   * that reports the outcome, which is how a caller matches the two.
   */
  start({ action, commandPath, commandData, deviceId }: Command): Reply {
    const id = randomUUID();
    switch (action) {
      case 'SEND_COMMAND_TO_IOT_GATEWAY': {
        // The pieces are merged into one order: [{ cmd: 4 }, { ifd: '401' }, { value: 0 }] becomes
        // { cmd: 4, ifd: '401', value: 0 }. If a field occurs twice, the later piece wins.
        const data = Object.assign({}, ...(Array.isArray(commandData) ? commandData : [])) as Order;
        // Refusing at once keeps an unsupported command from being acknowledged and then left
        // without an outcome.
        if (data.cmd !== 4 || !/\/(zwif_switch|zwif_dlck)$/.test(commandPath ?? '')) return refuse(501, { error: `not built: ${commandPath}` });
        this.#order(id, data);
        break;
      }
      case 'ADD_DEVICE_TO_IOT_GATEWAY':
        this.#whenPressed(id, () => this.#add(id));
        break;
      case 'REMOVE_DEVICE_FROM_IOT_GATEWAY':
        this.#whenPressed(id, () => this.#remove(id));
        break;
      case 'REMOVE_FAILED_DEVICE_FROM_IOT_GATEWAY':
        this.#later(WAKE_UP_MS, () => this.#removeFailed(id, String(deviceId)));
        break;
      case 'ABORT_OPERATION_ON_GATEWAY':
        // Stops an addition or removal that still waits for its button. Orders to devices and
        // removals of failed devices don't look at `operation` and go on.
        this.#save('', { ...this.record(), operation: null });
        break;
      default:
        return refuse(400, { error: `Unknown action ${action}` });
    }
    return { body: { data: { status: 'success', id } } };
  }

  /**
   * `cmd` is left out of `data`, so the report repeats the order without it.
   */
  #order(id: string, { cmd: _, ...data }: Order): void {
    const find = () =>
      this.#nodes().find(({ data: { endpoints } }) => endpoints.some(({ interfaces }) => Object.values(interfaces).some(one => one.id === data.ifd)));
    // A utime of "0" anywhere in the node's data marks it as asleep.
    const isAwake = (node: Node) => !JSON.stringify(node.data).includes('"utime":"0"');
    const node = find();
    // The default applies just when the node has no `answersAfter`: 700 ms for an awake node, 4000
    // ms for a sleeping one and for an `ifd` that no node has.
    const { answersAfter = node && isAwake(node) ? ANSWER_MS : WAKE_UP_MS } = node?.data ?? {};
    if (answersAfter === 'never') return;
    this.#later(answersAfter, () => {
      // Searched again, because the node may have been removed during the wait. An order without a
      // target is reported as an error.
      const target = find();
      const isDone = !!target && !target.data.failed && obey(target, data, reportTime(this.#surroundings.clock));
      if (isDone) this.#saveNode(target);
      this.#report(id, 'REQUEST_RESPONSE', isDone, { request: { data } });
    });
  }

  /** Only the latest operation counts, and only until it is aborted. */
  #whenPressed(id: string, run: () => void): void {
    this.#save('', { ...this.record(), operation: id });
    this.#later(BUTTON_MS, () => {
      // A newer operation has put its own id here, and an abort has put null. Either way this one
      // ends without a report.
      if (this.record()?.['operation'] !== id) return;
      this.#save('', { ...this.record(), operation: null });
      run();
    });
  }

  #add(id: string): void {
    // Removed nodes count too, so a number is not given out twice. With 14 as the highest the new
    // node gets 15; without any nodes it gets 2, as 1 is the lower bound.
    const node = String(Math.max(1, ...this.#nodes(true).map(({ data }) => Number(data.id))) + 1);
    this.#saveNode(newPlug(this.#surroundings.clock, node) as Node);
    this.#report(id, 'ADD_DEVICE', true, { device_id: node });
  }

  /** People remove the device that joined last. */
  #remove(id: string): void {
    const node = this.#nodes().sort((a, b) => Number(b.data.id) - Number(a.data.id))[0];
    // Reported before the mirror changes, so for 700 ms the device is still listed. With no device
    // left, the report is an error.
    this.#report(id, 'REMOVE_DEVICE', !!node, { device_id: node?.data.id });
    if (node) this.#later(ANSWER_MS, () => this.#saveNode({ ...node, removed: true }));
  }

  /**
   * Reports an error, and changes nothing, when the device is unknown, already removed or still
   * working.
   */
  #removeFailed(id: string, deviceId: string): void {
    const node = this.#nodes().find(({ data }) => data.id === deviceId);
    const isFailed = !!node?.data.failed;
    if (isFailed) this.#saveNode({ ...node, removed: true });
    this.#report(id, isFailed ? 'REMOVE_DEVICE' : 'ERROR', isFailed, { device_id: deviceId });
  }

  #nodes(alsoRemoved = false): Node[] {
    const folder = `ZwaveData/${this.#id}/devices/`;
    const documents = Object.entries(this.#surroundings.backend.documents.all()).filter(([path]) => path.startsWith(folder));
    return documents.map(([, node]) => node as Node).filter(({ removed }) => alsoRemoved || !removed);
  }

  #saveNode(node: Node): void {
    this.#save(`/devices/${node.id}`, { ...node, lastUpdated: this.#surroundings.clock.iso() });
  }

  #report(id: string, type: string, isDone: boolean, data: object): void {
    // The event's path gets an id of its own, while the `id` inside is that of the request.
    this.#save(`/events/${randomUUID()}`, { id, type, created: this.#surroundings.clock.iso(), data: { status: isDone ? 'success' : 'error', ...data } });
  }

  /**
   * An empty `path` means the gateway's own record. Callers that change one field of it spread the
   * present record into `data`, to keep the rest.
   */
  #save(path: string, data: Data): void {
    this.#surroundings.backend.documents.set(`ZwaveData/${this.#id}${path}`, data);
  }

  #later(milliseconds: number, run: () => void): void {
    this.#surroundings.clock.after(milliseconds, run);
  }
}

interface Order {
  cmd?: number;
  ifd: string;
  /** To a switch. */
  value?: number;
  /** To a lock. */
  mode?: number;
}

/** Sets the node's interface; false when it can't do what it is told. */
function obey(node: Node, { ifd, value, mode }: Order, utime: string): boolean {
  // The interface is there, since `#order` picked this node by the same `ifd`.
  const target = node.data.endpoints.flatMap(({ interfaces }) => Object.values(interfaces)).find(({ id }) => id === ifd)!;
  const { zwif_switch_get_passiv: power, zwif_dlck_get_passiv: lock } = target;
  // A switch needs `value` and a lock needs `mode`; the wrong one for the interface changes
  // nothing and returns false. So does a lock whose cond is '2'. Mode 0 sets cond '3', mode 255
  // sets '1'.
  if (power && value !== undefined) power.switch = { state: String(value), utime };
  else if (lock && mode !== undefined && lock.dlck_op.cond !== '2') lock.dlck_op = { mode: String(mode), cond: mode === SECURED ? '1' : '3', utime };
  else return false;
  return true;
}
