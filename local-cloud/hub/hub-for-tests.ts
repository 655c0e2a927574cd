// The hub cloud for tests, asked by the app's own requests.
import { createHash } from 'node:crypto';
import type { HttpRequest } from '#platform/network/http-request';
import { sendRequest } from '#sdk/request';
import type { RequestName } from '#sdk/requests';
import { Clock } from '../clock.ts';
import { FLAT, PASSWORD } from '../home/home.ts';
import type { Call, Message, Surroundings } from '../service.ts';
import { hub } from './hub.ts';
import type { HubState } from './state.ts';

export const HUB = FLAT.serial;

export const digest = (password: string) => createHash('sha256').update(password).digest('hex');
const clocks: Clock[] = [];

/**
 * splice empties the list while handing it over, so clocks of earlier tests are not reset again.
 */
export const stopClocks = (): void => clocks.splice(0).forEach(clock => clock.reset());

/**
 * Each call builds a cloud with its own clock, outbox and state, so tests do not affect one
 * another. flat is the live record, and a test can alter the home through it.
 */
export function start() {
  const clock = new Clock();
  clocks.push(clock);
  const outbox: Message[] = [];
  const service = hub({ clock, send: message => outbox.push(message as Message) } as Partial<Surroundings> as Surroundings);
  const state = service.state as HubState;
  // Collects the names of the requests made, for the test that compares them with what the screens
  // need.
  const asked = new Set<string>();

  const send = async ({ method, address, headers, body }: HttpRequest): Promise<unknown> => {
    const { pathname, searchParams } = new URL(address);
    const call: Call = {
      method,
      host: 'hub.example.com',
      path: pathname,
      query: searchParams,
      body: await received(body),
      headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])),
    };
    const reply = await service.handle(call);
    // Turning the reply into text and back gives the test a copy, as a real connection would, and
    // makes a missing body null.
    const text = JSON.stringify(reply.body ?? null);
    // The error's message is the whole body as JSON, so tests can match the words in it, and the
    // status is there to compare.
    if ((reply.status ?? 200) >= 400) throw Object.assign(new Error(text), { status: reply.status });
    return JSON.parse(text);
  };
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- replies of many kinds
  const ask = (name: RequestName, body: object, token?: string): Promise<any> => {
    asked.add(name);
    return sendRequest(name, { token: token ?? '', body } as Parameters<typeof sendRequest>[1], { isPhone: false, send });
  };
  const signIn = async ({ email }: { email: string }, hubId: string = HUB) => {
    const { sessionToken, refreshToken, userId } = await ask('loginToAjax', { email, pw: digest(PASSWORD) });
    return {
      refreshToken: refreshToken as string,
      userId: userId as string,
      token: sessionToken as string,
      // The given body comes last, so a test can ask about another hub by passing its own hubId.
      ask: (name: RequestName, body: object = {}) => ask(name, { userId, hubId, ...body }, sessionToken),
      read: (more?: string) => ask('getAjaxPanelInfo', { userId, hubId, more }, sessionToken),
    };
  };
  return { clock, outbox, state, flat: state.hubs[HUB]!, asked, ask, signIn, changed: () => service.changed!() };
}

async function received(body: HttpRequest['body']): Promise<unknown> {
  // JSON and URL-encoded bodies are copied through text, which drops undefined fields; no body at
  // all is passed on as it is.
  if (!body || !('form' in body)) return body && JSON.parse(JSON.stringify('json' in body ? body.json : body.urlEncoded));
  // Texts in a form stay as they are, while files are read into buffers first, hence the wait for
  // all of them below.
  const files = Object.entries(body.form!).map(async ([name, value]) =>
    typeof value === 'string' ? [name, value] : [name, { name, type: value.type, data: Buffer.from(await value.arrayBuffer()) }],
  );
  return Object.fromEntries(await Promise.all(files));
}
