// Push messages. Each browser profile is a phone: it gets a token here, and the page that holds the token gets what is sent to it.
// The sender works on the records that the app writes, as the product's own does.
import { randomUUID } from 'node:crypto';
import { refuse, type Reply, type Service, type Surroundings } from '../service.ts';

/** Milliseconds for which a question for messages waits for one. */
const PATIENCE = 20_000;

/** What `POST /control/push` takes. Other fields travel along with the message. */
export interface PushOrder {
  /** Panel id. */
  panel: string;
  group: string;
  /** The message's text. */
  info: string;
  /** For one of a camera's own groups. */
  deviceId?: string;
  /** Plays a tap on the notification, too. */
  tapped?: boolean;
  [field: string]: unknown;
}

interface Setting {
  mac: string;
  deviceId?: string;
  groups?: string[];
}

interface PushRecord {
  email: string;
  tokens?: string[];
  panels?: string[];
  notifications?: Setting[];
  dahuaNotifications?: Setting[];
}

export interface PushCloud extends Service {
  /** The living tokens, with all that was sent to each. */
  readonly state: { phones: Record<string, object[]> };
  /** On how many phones of whom it arrived. */
  send(order: PushOrder): Record<string, number>;
}

export function push({ backend, clock }: Surroundings): PushCloud {
  const state: PushCloud['state'] = { phones: {} };
  const waiting = new Map<string, Set<() => void>>();
  const wake = (token: string) => waiting.get(token)?.forEach(answer => answer());

  /** Those that came after the first `known`; waits until there is one. Without `known` only tells how many there are. */
  const messages = async (token: string, known?: number): Promise<Reply> => {
    const isNews = () => !state.phones[token] || known === undefined || state.phones[token].length > known;
    if (!isNews()) {
      await new Promise<void>(resolve => {
        const answers = waiting.get(token) ?? new Set();
        waiting.set(token, answers.add(answer));
        const callOff = clock.after(PATIENCE, answer);
        function answer() {
          callOff();
          answers.delete(answer);
          resolve();
        }
      });
    }
    const all = state.phones[token];
    return all ? { body: { known: all.length, messages: all.slice(known ?? all.length) } } : refuse(404, { error: 'No such token' });
  };

  const isWanted = ({ panels, notifications, dahuaNotifications }: PushRecord, { panel, group, deviceId }: PushOrder) => {
    const settings = deviceId ? dahuaNotifications?.filter(setting => setting.deviceId === deviceId) : notifications;
    return !!panels?.includes(panel) && !!settings?.some(({ mac, groups }) => mac === panel && groups?.includes(group));
  };

  return {
    name: 'push',
    hosts: ['push.example.com'],
    state,
    async handle({ method, path, body }) {
      const { fcmToken = '', known } = (body ?? {}) as { fcmToken?: string; known?: number };
      switch (`${method} ${path}`) {
        case 'POST /tokens': {
          const token = `push-${randomUUID()}`;
          state.phones[token] = [];
          return { body: { fcmToken: token } };
        }
        case 'POST /forget':
          delete state.phones[fcmToken];
          wake(fcmToken);
          return { body: {} };
        case 'POST /messages':
          return messages(fcmToken, known);
        default:
          return refuse(404, { error: 'Not found' });
      }
    },
    send({ tapped, ...order }) {
      const reached: Record<string, number> = {};
      const done = new Set<string>();
      for (const record of backend.documents.list('FCM_tokens') as unknown as PushRecord[]) {
        if (!isWanted(record, order)) continue;
        for (const token of record.tokens ?? []) {
          if (!state.phones[token] || done.has(token)) continue;
          done.add(token);
          state.phones[token].push({ ...order, mac: order.panel, wasTapped: !!tapped });
          reached[record.email] = (reached[record.email] ?? 0) + 1;
          wake(token);
        }
      }
      return reached;
    },
  };
}
