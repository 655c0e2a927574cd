/*
 * Runs `Http.send` against a stubbed `fetch`, once as a browser and once as a phone, and expects
 * the same results from both. Capacitor itself finds no phone here, so its HTTP plugin ends in
 * `fetch` too, and one stub serves both ways. The table for the plugin's replies needs neither: it
 * feeds `textOfPlugin` into `valueOfReply` directly. The last test lets time run on fake timers to
 * see which requests wait and which don't.
 */
import { TestBed } from '@angular/core/testing';
import { Device } from '#platform/phone/device';
import { Http, HttpFailure, textOfPlugin, type HttpRequest } from './http.ts';
import { valueOfReply } from './http-request.ts';

const secret = { method: 'GET', address: 'https://cloud.example.com/panels?user_code=1234', headers: { Authorization: 'Bearer secret' } } as const;

function http(isNative: boolean): Http {
  TestBed.configureTestingModule({ providers: [{ provide: Device, useValue: { isNative } }] });
  return TestBed.inject(Http);
}

/** Answers what the test says; `cloud.json` has no local clouds to name. */
function cloud(answer: (address: string, options: RequestInit) => Promise<Response>) {
  // Refused here, so that `answer` sees only the requests a test sends itself.
  vi.stubGlobal('fetch', (address: string, options: RequestInit) => (address === 'cloud.json' ? Promise.reject(new Error('none')) : answer(address, options)));
}

/**
 * Never answers, and fails only on abort. `sendNative` passes no signal, so on a phone this
 * promise stays pending and the timer in `send` has to end the request.
 */
const silence = (_: string, { signal }: RequestInit) =>
  new Promise<Response>((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))));

describe.each([
  ['browser', false],
  ['phone', true],
])('a reply on a %s', (_, isNative) => {
  const json = { headers: { 'Content-Type': 'application/json' } };

  // A body can be read only once. The table is built anew for the browser and for the phone, so
  // each has its own replies.
  it.each([
    ['JSON', new Response('{"state":"armed"}', json), { state: 'armed' }],
    ['nothing', new Response(null, { status: 204 }), undefined],
    ['an empty text', new Response(''), undefined],
  ])('with %s is a success', async (_, reply, value) => {
    cloud(async () => reply);
    await expect(http(isNative).send(secret)).resolves.toEqual(value);
  });

  // Status 0 means that no reply came. That row's error carries the whole address, which `send`
  // must replace with its own failure.
  it.each([
    [
      'a refusal',
      async () => new Response('{"detail":"Wrong credentials provided to CP"}', { status: 400, ...json }),
      400,
      { detail: 'Wrong credentials provided to CP' },
    ],
    ['the page of a hotel', async () => new Response('<html>Pay for the Internet</html>'), 200, '<html>Pay for the Internet</html>'],
    ['no connection', () => Promise.reject(new TypeError(`Failed to fetch ${secret.address}`)), 0, undefined],
  ])('is a failure that tells no secret: %s', async (_, answer, status, error) => {
    cloud(answer);
    const failure = (await http(isNative)
      .send(secret)
      .catch((error: unknown) => error)) as HttpFailure;
    expect(failure).toBeInstanceOf(HttpFailure);
    expect([failure.status, failure.error]).toEqual([status, error]);
    // `JSON.stringify` leaves out the message of an error, so it is added by hand.
    expect(failure.message + JSON.stringify(failure)).not.toMatch(/secret|1234|example\.com/);
  });
});

describe('what a phone’s plugin makes of a reply', () => {
  const JSON_TYPE = { 'Content-Type': 'application/json; charset=utf-8' };
  const HTML = { 'content-type': 'text/html' };
  // Text called JSON becomes empty when the status is 200 to 299: 202 with "OK" gives "", then
  // `undefined`. Parsed data is written back as JSON, so 0 travels as "0" and isn't taken for
  // nothing.
  it.each<[string, number, Record<string, string>, unknown, unknown]>([
    ['an empty one that is called JSON, on an iPhone', 200, JSON_TYPE, 'Az adatok nem olvashatók, mert hiányoznak.', undefined],
    ['an empty one with its length', 200, { ...JSON_TYPE, 'content-length': '0' }, '…', undefined],
    ['an empty one without a type', 200, {}, '', undefined],
    ['a bare text without its quotes', 202, JSON_TYPE, 'OK', undefined],
    ['a record', 200, JSON_TYPE, { state: 'armed' }, { state: 'armed' }],
    ['a number', 200, JSON_TYPE, 0, 0],
    ['no', 200, JSON_TYPE, false, false],
    ['a record that nobody calls JSON', 200, { 'Content-Type': 'text/plain' }, '{"state":"armed"}', { state: 'armed' }],
  ])('%s', (_, status, headers, data, value) => expect(valueOfReply(status, textOfPlugin(status, headers, data))).toEqual(value));

  // A status of 400 keeps its text although the type says JSON. The lower-case header name shows
  // that case doesn't matter.
  it.each<[string, number, Record<string, string>, unknown, unknown]>([
    ['the page of a hotel', 200, HTML, '<html>Pay</html>', '<html>Pay</html>'],
    ['a refusal’s bare text', 400, JSON_TYPE, 'Wrong credentials provided to CP', 'Wrong credentials provided to CP'],
    ['a refusal’s record', 403, JSON_TYPE, { detail: 'No' }, { detail: 'No' }],
  ])('%s fails, and keeps its words', (_, status, headers, data, error) => {
    expect(() => valueOfReply(status, textOfPlugin(status, headers, data))).toThrow(expect.objectContaining({ status, error }));
  });
});

it.each([
  ['browser', false],
  ['phone', true],
])('keeps readings waiting on a %s, but never a command nor beyond the time limit', async (_, isNative) => {
  // Must come before `send`, which starts its timer at once.
  vi.useFakeTimers();
  const reached: string[] = [];
  cloud((address, options) => (reached.push(`${options.method} ${address.slice(-2)}`), silence(address, options)));
  const port = http(isNative);
  const ask = (method: HttpRequest['method'], path: string) =>
    port.send({ method, address: `https://cloud.example.com/${path}`, headers: {} }).catch((error: HttpFailure) => error.status);
  // Four readings take the places of this host; /5 and /6 wait, while the PATCH goes past the
  // queue.
  const readings = Promise.all(['/1', '/2', '/3', '/4', '/5', '/6'].map(path => ask('GET', path)));
  const command = ask('PATCH', '/7');
  await vi.advanceTimersByTimeAsync(1000);
  expect(reached).toEqual(['GET /1', 'GET /2', 'GET /3', 'GET /4', 'PATCH /7']);
  // Each request counts its time from `send`, waiting included, so those in the queue end with 0
  // as well.
  await vi.advanceTimersByTimeAsync(29_000);
  expect([await readings, await command]).toEqual([[0, 0, 0, 0, 0, 0], 0]);

  // The same instance and host: had the silent readings kept their places, this one would wait.
  cloud(async () => new Response('1'));
  await expect(port.send(secret)).resolves.toBe(1);
});
