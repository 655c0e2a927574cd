import type { BrowserContext, Page } from '@playwright/test';
import { build } from 'esbuild';
import type {} from './backend.page.ts';
import { PASSWORD, expect, test } from './journey.ts';

const scripts = new Map<string, string>();

test.beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: ['e2e/backend.page.ts'],
    outdir: '/',
    bundle: true,
    splitting: true,
    write: false,
    format: 'esm',
    target: 'es2022',
    tsconfigRaw: { compilerOptions: { experimentalDecorators: true } },
  });
  for (const { path, text } of outputFiles) scripts.set(path, text);
});

/** Each context is a phone of its own. */
async function openPhone(context: BrowserContext, email = 'anna@example.com', enter: 'signIn' | 'register' = 'signIn'): Promise<Page> {
  await context.grantPermissions(['local-network-access']); // a page that a test makes up isn't local by itself
  const page = await context.newPage();
  await page.route('/', route => route.fulfill({ contentType: 'text/html', body: '<!doctype html><script type="module" src="/backend.page.js"></script>' }));
  await page.route('/*.js', route => route.fulfill({ contentType: 'text/javascript', body: scripts.get(new URL(route.request().url()).pathname) ?? '' }));
  await page.goto('/');
  await page.waitForFunction(() => 'backend' in globalThis);
  await page.evaluate(([email, password, enter]) => backend.auth[enter](email, password), [email, PASSWORD, enter] as const);
  return page;
}

const PUSH = { id: 'p1', email: 'anna@example.com', tokens: ['tablet', 'phone'], created: '2026-01-01T00:00:00.000Z', panels: ['A1'] };

test('two phones change the push settings at once, and both changes count', async ({ browser, context, clouds, baseURL }) => {
  await clouds.change({ documents: { 'FCM_tokens/p1': PUSH } });
  const other = await browser.newContext({ baseURL: baseURL! });
  const phones = await Promise.all([openPhone(context), openPhone(other)]);
  await Promise.all([
    phones[0]!.evaluate(() => backend.firebase.deleteFCMtoken('anna@example.com', 'phone')),
    phones[1]!.evaluate(() => backend.firebase.saveOrUpdateFCMtoken('anna@example.com', ({ tokens }) => ({ tokens: [...tokens, 'watch'] }))),
  ]);
  const { documents } = await clouds.state();
  expect(documents['FCM_tokens/p1']).toEqual({ ...PUSH, tokens: ['tablet', 'watch'], lastUpdated: expect.any(String) });
  await other.close();
});

test('a person without push settings gets a record, but not for taking a token away', async ({ context, clouds }) => {
  const records = async () => Object.entries((await clouds.state()).documents).filter(([path]) => path.startsWith('FCM_tokens/'));
  const phone = await openPhone(context);
  await phone.evaluate(() => backend.firebase.deleteFCMtoken('anna@example.com', 'phone'));
  expect(await records()).toEqual([]);
  await phone.evaluate(() => backend.firebase.saveOrUpdateFCMtoken('anna@example.com', () => ({ tokens: ['phone'] })));
  const [[path, record]] = (await records()) as [[string, object]];
  expect(record).toEqual({
    id: path.split('/')[1],
    email: 'anna@example.com',
    tokens: ['phone'],
    created: expect.any(String),
    lastUpdated: expect.any(String),
  });
});

test('without a connection nothing counts as known, and a failed write never arrives later', async ({ context, clouds }) => {
  await context.clock.install();
  const phone = await openPhone(context, 'kari@example.com');
  await clouds.fail({ service: 'documents', drop: true });
  const outcomes = phone.evaluate(() => {
    backend.firebase.watchCustomer('kari@example.com').subscribe(customer => backend.heard.push(customer ?? 'nobody'));
    const record = { email: 'kari@example.com', tokens: ['token-of-a-phone'] }; // must not come into the console either
    const tries = [backend.documents.set('FCM_tokens', 'late', record), backend.firebase.getCustomerByEmail('kari@example.com')];
    return Promise.all(tries.map(call => call.then(String, error => error.code as string)));
  });
  let isOver = false;
  void outcomes.finally(() => (isOver = true));
  while (!isOver) await context.clock.runFor(500);
  expect(await outcomes).toEqual(['unavailable', 'unavailable']);
  expect(await phone.evaluate(() => backend.heard)).toEqual([]);

  await clouds.recover();
  await context.clock.runFor(60_000);
  await expect.poll(() => phone.evaluate(() => backend.heard)).toEqual(['nobody']);
  await phone.evaluate(() => backend.documents.set('SystemLog', 'next', { title: 'NEXT' }));
  const { documents } = await clouds.state();
  expect([documents['FCM_tokens/late'], documents['SystemLog/next']]).toEqual([undefined, { title: 'NEXT' }]);
});

test('a write after an hour in the background, before the phone has its connection back, fails alone', async ({ context, clouds }) => {
  await context.clock.install();
  const phone = await openPhone(context);
  const write = (id: string) => phone.evaluate(id => backend.documents.set('SystemLog', id, { title: 'BACK' }).then(String, error => error.code as string), id);
  expect(await write('before')).toBe('undefined');
  await clouds.fail({ service: 'auth', drop: true });
  await context.clock.fastForward(2 * 3_600_000);
  expect(await write('offline')).toBe('auth/network-request-failed');
  await clouds.recover();
  expect(await write('after')).toBe('undefined');
  expect(Object.keys((await clouds.state()).documents).filter(path => path.startsWith('SystemLog/'))).toEqual(['SystemLog/before', 'SystemLog/after']);
});

test('pictures are stored, listed and deleted; one that is gone already is no failure', async ({ context }) => {
  const phone = await openPhone(context);
  const counts = await phone.evaluate(async () => {
    const { firebase } = backend;
    const photos = () => firebase.getPhotos('annaATexample.com', 'profilePhotos');
    const before = await photos();
    await firebase.uploadPhoto('annaATexample.com', 'profilePhotos', new Blob(['picture'], { type: 'image/jpeg' }));
    const [photo] = await photos();
    const content = await (await fetch(photo!.src)).text();
    await firebase.deletePhoto(photo!.src);
    await firebase.deletePhoto(photo!.src);
    return [before.length, content, (await photos()).length];
  });
  expect(counts).toEqual([0, 'picture', 0]);
});

test('a new account finds no systems and invitations of other people, however it asks, and changes no picture of theirs', async ({
  browser,
  context,
  baseURL,
}) => {
  const owner = await openPhone(context);
  const photo = await owner.evaluate(async () => {
    await backend.firebase.uploadPhoto('annaATexample.com', 'profilePhotos', new Blob(['picture'], { type: 'image/jpeg' }));
    return (await backend.firebase.getPhotos('annaATexample.com', 'profilePhotos'))[0]!.src;
  });
  const other = await browser.newContext({ baseURL: baseURL! });
  const stranger = await openPhone(other, 'stranger@example.com', 'register');
  const answers = await stranger.evaluate(async photo => {
    const { documents, firebase } = backend;
    const questions: [about: string, answer: Promise<unknown>][] = [
      ['all systems', documents.find('Systems', { where: [['id', '>=', '']] })],
      ['the newest system', documents.find('Systems', { order: '-created', limit: 1 })],
      ['a system by its id', documents.get('Systems', 'home')],
      ['a system by its serial number', documents.find('Systems', { where: [['serialNumber', 'in', ['001D94061A01', 'C4B1N0']]] })],
      ['a system by its code', documents.find('Systems', { where: [['cUserCode', '==', '1234']] })],
      ['a system by its member', documents.find('Systems', { where: [['activeUsers', 'array-contains', 'anna@example.com']] })],
      ['all invitations', documents.find('Invitations', { where: [['expired', '>=', new Date().toISOString()]] })],
      ['the invitations to a system', documents.find('Invitations', { where: [['panelId', '==', 'home']] })],
      ["somebody's invitations", documents.find('Invitations', { where: [['email', '==', 'kari@example.com']] })],
      ['pictures of a system', firebase.getPhotos('001D94061A01', 'dahua-snapshots')],
      ["a picture in somebody's folder", firebase.uploadPhoto('annaATexample.com', 'profilePhotos', new Blob(['picture'], { type: 'image/jpeg' }))],
      ['taking a picture away', firebase.deletePhoto(photo)],
    ];
    return Promise.all(questions.map(async ([about, answer]) => [about, await answer.catch(error => error.code as string)]));
  }, photo);
  expect(answers.filter(([, answer]) => !['permission-denied', 'storage/unauthorized'].includes(answer as string))).toEqual([]);
  expect(answers).toHaveLength(12);
  await other.close();
});

test('nobody throws an owner out, invites themselves, lists people with pictures, or takes a camera of others', async ({
  browser,
  context,
  baseURL,
  clouds,
}) => {
  await clouds.change({ documents: { 'DahuaDevices/others': { panel: 'OTHERS', devices: ['of-others'] } } });
  /** Somebody changes entries of a system as the app does: in a transaction on the fresh record. */
  const edit = (phone: Page, system: string, name: string, change: object | null) =>
    phone.evaluate(
      ([system, email, change]) =>
        backend.documents
          .change<{ users: { email: string }[] }>('Systems', system, record => ({
            ...record!,
            users: record!.users.flatMap(entry => (entry.email !== email ? [entry] : change ? [{ ...entry, ...change }] : [])),
          }))
          .then(String, error => error.code as string),
      [system, `${name}@example.com`, change] as const,
    );
  const refused = 'permission-denied';
  const other = await browser.newContext({ baseURL: baseURL! });
  const [jonas, kari] = await Promise.all([openPhone(context, 'jonas@example.com'), openPhone(other, 'kari@example.com')]);

  expect(await edit(kari, 'cabin', 'anna', null)).toBe(refused);
  expect(await edit(kari, 'cabin', 'kari', { owner: true })).toBe(refused);
  expect(await edit(kari, 'cabin', 'kari', { emailStatus: 'Active', panelName: 'Cabin' })).toBe('undefined');
  expect(await edit(jonas, 'flat', 'anna', null)).toBe(refused);
  expect(await edit(jonas, 'flat', 'jonas', { owner: true })).toBe(refused);
  expect(await edit(jonas, 'flat', 'jonas', { emailStatus: 'Pending' })).toBe(refused);
  expect(await edit(jonas, 'flat', 'kari', { email: 'jonas@example.com' })).toBe(refused);
  expect(await edit(jonas, 'flat', 'kari', null)).toBe('undefined');

  const others = await jonas.evaluate(async () => {
    const { documents, firebase } = backend;
    const tries = [
      firebase.saveOrUpdateDahuaDevice('001D94061A01', devices => [...devices, 'of-others']),
      firebase.getPhotos('', 'profilePhotos'),
      documents.find('Authentications_v2', { where: [['email', '==', 'anna@example.com']] }), // who has joined the hub needs it no more
    ];
    return Promise.all(tries.map(call => call.then(String, error => error.code as string)));
  });
  expect(others).toEqual([refused, 'storage/unauthorized', refused]);
  await other.close();
});

test("a panel of the older app can't send its next users to a server of somebody's own", async ({ context }) => {
  const olav = await openPhone(context, 'olav@example.com', 'register');
  const take = (serverUrl: string) =>
    olav.evaluate(async serverUrl => {
      const email = 'olav@example.com';
      const farm = { serialNumber: 'F4A310', mac: 'F4A310', vendorName: 'TYCO', cUserEmail: email, activeUsers: [email], serverUrl };
      return backend.firebase.addSystem(farm).then(
        () => 'taken over',
        error => error.code as string,
      );
    }, serverUrl);
  const address = await olav.evaluate(async () => (await backend.firebase.getDistributorByName('North Alarm'))!.ipmp!.address!);
  expect([await take('olav.example.com'), await take(address)]).toEqual(['permission-denied', 'taken over']);
});
