import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { Clock } from './clock.ts';
import type { Backend } from './backend/backend.ts';

/** A request to one of the vendors' clouds or to the product's cloud functions. */
export interface Call {
  method: string;
  /** The outside host that it was meant for, with the port if one was named. */
  host: string;
  /** Begins with a slash; still encoded. */
  path: string;
  query: URLSearchParams;
  headers: Record<string, string | undefined>;
  /** Parsed JSON, or the fields of a form; a file in a form is a `FormFile`. `undefined` without a body. */
  body: unknown;
  /** Set by the service: whose token the request carried, such as an e-mail address. It goes into the journal. */
  caller?: string;
}

export interface FormFile {
  name: string;
  type: string;
  data: Buffer;
}

export interface Reply {
  /** 200 unless given. */
  status?: number;
  /** Sent as JSON; a `Buffer` as it is, and a `Readable` while it comes, with `type`. `undefined` sends an empty reply. */
  body?: unknown;
  type?: string;
}

/** One of the outside clouds. It keeps everything it knows in `state`, which is plain data. */
export interface Service {
  /** Its name in the journal, in faults and in the state. */
  readonly name: string;
  readonly hosts: readonly string[];
  readonly state: object;
  handle(call: Call): Reply | Promise<Reply>;
  /** The state was changed from outside, as if it had happened in the home. */
  changed?(): void;
  /** Takes a WebSocket. */
  connect?(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Another one takes its place, or the process ends. */
  end?(): void;
}

/** What a service may use of the others. */
export interface Surroundings {
  readonly clock: Clock;
  readonly backend: Backend;
  /** Notes a mail or a text message that a cloud "sends". */
  send(message: Omit<Message, 'at'>): void;
  /** Another service; the cloud functions reach the vendors' clouds by it. */
  service<S extends Service>(name: string): S;
}

export interface Message {
  at: string;
  from: string;
  to: string;
  text: string;
  /** Codes and links in the message, ready to use. */
  [detail: string]: unknown;
}

export const refuse = (status: number, body: unknown): Reply => ({ status, body });

/** Under which address this cloud was called, for links that are opened without the app. */
export const originOf = ({ headers, host }: Call): string => (headers['host'] ? `http://${headers['host']}/${host}` : `https://${host}`);
