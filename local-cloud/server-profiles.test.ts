// PowerManage's interfaces for those who manage a server, called from outside the app. The server here notes what reaches it.
import assert from 'node:assert/strict';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { after, before, beforeEach, test } from 'node:test';
import type { HttpRequest } from '#platform/network/http-request';
import { sendRequest } from '#sdk/request';
import { HEADERS, REQUESTS, type RequestName } from '#sdk/requests';
import { profilesOf } from '#sdk/server-profiles';
import { serverTransport } from '#sdk/server-transport';

const PROFILES = profilesOf({ first: 'one.example.com', second: 'two.example.com' });
/**
 * These stand in `apiVersion` where a number usually does and so choose the profile. The second
 * server has two, one of them for administrators.
 */
const [FIRST, SECOND, ADMINISTRATOR] = ['one.example.com', 'two.example.com', 'two.example.com_admin'] as const;

let received: { line: string; headers: IncomingHttpHeaders; body: string }[];
/**
 * What the server says next. Tests set it before they ask; left out, the status is 200 and there
 * are no cookies and no body.
 */
let reply: { status?: number; cookies?: string[]; body?: string };
const server = createServer((request, response) => {
  void text(request).then(body => {
    // Noted once the whole body is in and before the reply goes out, so a test that has its answer
    // finds the request here.
    received.push({ line: `${request.method} ${request.url}`, headers: request.headers, body });
    response.writeHead(reply.status ?? 200, { 'Set-Cookie': reply.cookies ?? [] }).end(reply.body);
  });
});

/**
 * The port is known only when the server listens, so it is read for each address and not when the
 * file loads.
 */
const reach = (address: string) => address.replace('https://pm.example.com', `http://localhost:${(server.address() as AddressInfo).port}`);
const transport = serverTransport(reach, { first: FIRST, second: SECOND });
/**
 * A test can replace the two tokens through `params`, but not the host or the version, which come
 * after them.
 */
const ask = (name: RequestName, apiVersion: string, params: object = {}) =>
  sendRequest(name, { uToken: 'U', sToken: 'S', ...params, url: 'pm.example.com', apiVersion }, transport);

// Port 0 lets the system choose a free one.
before(() => new Promise<void>(done => void server.listen(0, done)));
beforeEach(() => {
  received = [];
  reply = { body: '{}' };
});
after(() => void server.close());

test('a profile changes exactly the requests that it names', async () => {
  // Collects the names of all places to fill in from the tables themselves, so new requests are
  // covered without a change here. `{id}` and `{body.id}` both give `id`, and each gets the value
  // 1.
  const places = [...JSON.stringify([REQUESTS, HEADERS]).matchAll(/\{(?:body\.)?(\w+)[?|}]/g)].map(([, place]) => [place, 1]);
  const values = Object.fromEntries(places) as Record<string, unknown>;
  // What becomes of each PowerManage request in one version: its method and address, or the
  // message of its error. Nothing goes over the network, as `send` is replaced.
  const outcomes = async (apiVersion: string) => {
    const lines = new Map<RequestName, string>();
    for (const name of Object.keys(REQUESTS) as RequestName[]) {
      if (REQUESTS[name].vendor !== 'PowerManage') continue;
      const send = async ({ method, address }: HttpRequest) => void lines.set(name, `${method} ${address}`);
      const params = { ...values, url: 'pm.example.com', apiVersion, body: values };
      await sendRequest(name, params, { ...transport, send }).catch((error: Error) => lines.set(name, error.message));
      // Guards the collecting above: a place that it missed would otherwise pass as an outcome.
      assert.notEqual(lines.get(name), 'Not sent: the address lacks a value', name);
    }
    return lines;
  };
  const usual = await outcomes('9.0');
  for (const [apiVersion, addresses] of Object.entries(PROFILES)) {
    // Compared both ways with the profile's own list: a request that differs from 9.0 without
    // being named fails the test, and so does a named one that doesn't differ.
    const changed = [...(await outcomes(apiVersion))].filter(([name, line]) => line !== usual.get(name));
    assert.deepEqual(changed.map(([name]) => name).sort(), Object.keys(addresses).sort(), apiVersion);
  }
});

// Each row is a sign-in and what the log request after it carries. The three profiles keep a
// cookie as their token, whatever the body says; 9.0 returns the parsed body. The administrator's
// requests leave out the user and session tokens, though `ask` passes them.
for (const { apiVersion, signIn, isForm, body, token, line, headers } of [
  {
    apiVersion: FIRST,
    signIn: 'POST /api/login/sign',
    body: '<html>Welcome</html>',
    token: 'sid=a1',
    line: 'GET /api/event/getallevents?count=25&sort=-id&start=0',
    headers: { cookie: 'sid=a1', 'user-token': 'U', 'session-token': 'S' },
  },
  {
    apiVersion: SECOND,
    signIn: 'POST /rest_api/9.0/auth',
    token: 'sid=a1',
    line: 'GET /event/getallevents/format/json?filter=&&:_unt_serial=17;&start=0&count=25',
    headers: { cookie: 'sid=a1', 'user-token': 'U', 'session-token': 'S' },
  },
  {
    apiVersion: ADMINISTRATOR,
    signIn: 'POST /login/sign/format/json',
    isForm: true,
    token: 'sid=a1',
    line: 'GET /event/getallevents/format/json?start=0&count=25',
    headers: { cookie: 'sid=a1', 'x-requested-with': 'XMLHttpRequest' },
  },
  {
    apiVersion: '9.0',
    signIn: 'POST /rest_api/9.0/auth',
    body: '{"user_token":"T"}',
    token: { user_token: 'T' },
    line: 'GET /api/pmaxlog/getlog?count=25&log=all&start=0&unt_id=17',
    headers: { 'user-token': 'U', 'session-token': 'S' },
  },
]) {
  test(`${apiVersion}: the sign-in gives what the next requests carry`, async () => {
    // Of these two cookies just `sid=a1` may remain, without its attributes.
    reply = { body, cookies: ['sid=a1; Path=/; HttpOnly', 'theme=dark'] };
    const signedIn = await ask('authenticateToTyco', apiVersion, { body: { email: 'a@example.com', password: 'å' } });
    assert.deepEqual(signedIn, token);
    reply = { body: '[]' };
    // In 9.0 the sign-in gives an object, so there is no cookie to pass on.
    const cookie = typeof signedIn === 'string' ? signedIn : undefined;
    // The same parameters for each row, so the differences between the expected lines come from
    // the profiles alone.
    await ask('getLog', apiVersion, { token: cookie, id: 17, page: 0, pageSize: 25, ordering: '-id', type: 'all' });
    await ask('getWalktest', apiVersion, { token: cookie, id: 17 }); // needs none

    // Leaves out what the HTTP client adds by itself, such as the host and the length.
    const ours = ({ headers }: { headers: IncomingHttpHeaders }) =>
      Object.fromEntries(Object.entries(headers).filter(([name]) => /cookie|token|requested/.test(name)));
    assert.deepEqual(
      received.map(request => [request.line, ours(request)]),
      [
        [signIn, {}],
        [line, headers],
        ['GET /api/unit_diagnostic/walktest?unt_id=17', {}],
      ],
    );
    // The letter outside ASCII shows that the password arrives whole, both in a form and in JSON.
    const [sent] = received;
    if (isForm) assert.match(sent!.body, /name="email"\r\n\r\na@example\.com\r\n[^]*name="password"\r\n\r\nå\r\n/);
    else assert.deepEqual(JSON.parse(sent!.body), { email: 'a@example.com', password: 'å' });
    assert.match(sent!.headers['content-type']!, isForm ? /^multipart\/form-data; boundary=/ : /^application\/json$/);
  });
}

test('a refused sign-in gives no cookie, and one without a cookie fails', async () => {
  for (const apiVersion of [FIRST, SECOND, ADMINISTRATOR]) {
    // The cookie comes with the refusal on purpose: the status must win over it.
    reply = { status: 401, cookies: ['sid=a1'], body: '{"error":"WrongCombination"}' };
    await assert.rejects(ask('authenticateToTyco', apiVersion, { body: {} }), { status: 401, error: { error: 'WrongCombination' } });
    // Status 200 but no cookie: there would be nothing for later requests to carry, so this has to
    // fail as well.
    reply = {};
    await assert.rejects(ask('authenticateToTyco', apiVersion, { body: {} }), { name: 'HttpFailure' });
  }
});

test('what a server has no address for is not sent', async () => {
  for (const name of ['getMine', 'getUnitUsers', 'getDiagnosticState', 'getDiagnosticFeatures'] as const) {
    // These have no address in either profile of the second server; the two below fail with
    // another message, the last because its profile doesn't exist.
    for (const apiVersion of [SECOND, ADMINISTRATOR]) await assert.rejects(ask(name, apiVersion, { id: 17 }), { message: 'Endpoint not found!' });
  }
  await assert.rejects(ask('getZonesPmax', SECOND, { id: 17, page: 0, pageSize: 25 }), /no such request/);
  await assert.rejects(ask('getMine', 'three.example.com'), /no such request/);
  // Rejecting isn't enough: nothing may have reached the server before the error.
  assert.deepEqual(received, []);
});

test('administrators upload forms and read pages; empty lists are empty texts', async () => {
  await ask('upload', ADMINISTRATOR, { id: 17, token: 'sid=a1', body: { config: new Blob(['zones']) } });
  // The `filename` shows that the blob went as a file and not as a plain field.
  assert.match(received[0]!.body, /name="config"; filename="[^]*\r\n\r\nzones\r\n/);
  assert.equal(received[0]!.headers['x-requested-with'], 'XMLHttpRequest');
  reply = { body: '<form>' };
  assert.equal(await ask('getGeneralForms', ADMINISTRATOR, { id: 17 }), '<form>');
  // The reply is still the page from above. What administrators get as text is an error for the
  // other profile, with the page as its content.
  await assert.rejects(ask('getGeneralForms', SECOND, { id: 17 }), { error: '<form>' });
  // An empty body has to come back as an empty text and not fail as broken JSON.
  reply = {};
  assert.equal(await ask('getAllUnits', SECOND, { page: 0, pageSize: 25 }), '');
});
