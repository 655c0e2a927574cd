import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { Documents } from '#platform/network/documents';
import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { Homes } from '#core/homes/homes';
import { emptyAccount } from '#core/records/records';
import { LoggerService } from '#core/screen/logger.service';
import { Navigation } from '#core/screen/navigation';
import { SdkService } from '#sdk/sdk.service';
import { frame, settle, signedIn, told } from '#testing/page';
import { VendorSessions } from './vendor-sessions.ts';

const ANNA = 'anna@example.com';
const sdk = { logoutTyco: vi.fn() };
const toRoot = vi.fn();
let sessions: VendorSessions;
let systems: Subject<unknown>;
let store: Store;

beforeEach(async () => {
  systems = new Subject();
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: SdkService, useValue: sdk },
      { provide: Navigation, useValue: { toRoot } },
      { provide: Documents, useValue: { live: () => systems } },
    ],
  });
  sdk.logoutTyco.mockReset().mockResolvedValue({});
  toRoot.mockReset();
  sessions = TestBed.inject(VendorSessions);
  store = TestBed.inject(Store);
  await store.write({ ajaxUID: 'A1', ajaxToken: 'old', ajaxRefreshToken: 'refresh', macAndName: 'Flat-ajax-77', pType: 'ajax' });
});

describe('the session of a hub', () => {
  it.each<[string, unknown, toasts: string[], isOver: boolean]>([
    ['nobody is signed in', 'TOKEN_NULL', ['Session expired'], true],
    ['the token is refused', new HttpFailure('', 401, { message: 'User is not authorized' }), ['Session expired'], true],
    ['too much was asked', new HttpFailure('', 429, '100 requests per minute exceeded'), ['Maximum requests to the server exceeded. Try again later.'], true],
    ['two reasons are given', new HttpFailure('', 400, ['Forbidden', 'RECEIVER_OFFLINE']), ['Hub is offline'], false],
    ['the words stand beside quotation marks', new HttpFailure('', 400, '{"error":"{\\"m\\":\\"WRONG_STATE\\"}"}'), ['Cannot perform this operation.'], false],
    ['a missing token is only mentioned', { detail: 'TOKEN_NULL' }, [], false],
    ['nothing is known', undefined, ['Something went wrong'], false],
  ])('tells what is wrong when %s', async (_, failure, toasts, isOver) => {
    await TestBed.inject(LoggerService).handleAjaxError(failure);
    expect(told().toasts).toEqual(toasts);
    expect(told().log).toHaveLength(1);
    expect(toRoot).toHaveBeenCalledTimes(isOver ? 1 : 0);
    expect(await store.get('ajaxToken')).toBe(isOver ? null : 'old');
  });
});

describe('the session of a PowerManage panel', () => {
  const open = { macAndName: 'Cabin-tyco-9A', userToken: 'U', sessionToken: 'S', serverUrl: 'pm9.example.com', userCodesTyco: ['9A-1234'] };

  it.each<[string, version: number, tokens: string[], isOver: boolean, isServerTold: boolean]>([
    ['ends, and the server knows', 9, ['U', 'S'], true, true],
    ['ends; old servers have no logout', 4, ['U', 'S'], true, false],
    ['ends without tokens', 9, [], true, false],
    ["isn't ended by the late failure of the panel before", 9, ['U', 'S0'], false, false],
    ["isn't ended by the late failure of another person", 9, ['U0', 'S'], false, false],
  ])('%s', async (_, serverVersion, tokens, isOver, isServerTold) => {
    await store.write({ ...open, serverVersion });
    await Promise.all([sessions.sessionExpired(...tokens), sessions.sessionExpired(...tokens)]);
    await settle();
    expect(toRoot).toHaveBeenCalledTimes(isOver ? 1 : 0);
    expect(told().toasts).toEqual(isOver ? ['Session expired'] : []);
    expect(await store.read('userToken', 'sessionToken', 'userCodesTyco', 'macAndName')).toEqual(
      isOver
        ? { userToken: null, sessionToken: null, userCodesTyco: null, macAndName: null }
        : { userToken: 'U', sessionToken: 'S', userCodesTyco: ['9A-1234'], macAndName: 'Cabin-tyco-9A' },
    );
    const logouts = isServerTold ? [[{ uToken: 'U', sToken: 'S', url: 'pm9.example.com', apiVersion: serverVersion }]] : [];
    await vi.waitFor(() => expect(sdk.logoutTyco.mock.calls).toEqual(logouts), { timeout: 10_000 }); // its script is loaded first
  });
});

it.each<[string, records: object[], own: boolean | Error, leaves: boolean]>([
  ['who was removed', [], false, true],
  ['who only stands in the record as invited', [{ contractState: 'Accepted', users: [{ email: ANNA, emailStatus: 'Pending' }] }], false, true],
  ['whose record was deleted', [], true, false],
  ['when nobody can tell', [], new Error('offline'), false],
])('leads to the list %s: %#', async (_, records, own, leaves) => {
  await signedIn({ ...emptyAccount(), uid: 'anna', email: ANNA });
  const ask = vi.spyOn(TestBed.inject(Homes), 'askNow');
  if (own instanceof Error) ask.mockRejectedValue(own);
  else ask.mockResolvedValue(own ? 'own' : 'foreign');
  const mac = '001D94061A01';
  await store.set('macAndName', `Flat-crow-${mac}`);
  sessions.watchSystem(mac);
  await settle();
  systems.next({ records, isCurrent: true }); // many Crow homes have no record
  await settle();
  expect(ask).not.toHaveBeenCalled();
  systems.next({ records: [{ contractState: 'Accepted', activeUsers: [ANNA] }], isCurrent: true });
  systems.next({ records, isCurrent: true });
  await settle();
  expect(toRoot).toHaveBeenCalledTimes(leaves ? 1 : 0);
  expect(told().toasts).toEqual(leaves ? ['You are no longer a user of: Flat'] : []);
  expect(await store.get('macAndName')).toBe(leaves ? null : `Flat-crow-${mac}`);
  sessions.systemUnsub();
});

it('leaves a hub whose user was removed on the way there', async () => {
  vi.spyOn(TestBed.inject(Homes), 'askNow').mockResolvedValue('foreign');
  sessions.watchSystem('77');
  await settle();
  systems.next({ records: [], isCurrent: true });
  await settle();
  expect(toRoot.mock.calls).toEqual([['/start-panel']]);
  sessions.systemUnsub();
});

it('asks an open hub each minute, whose record keeps even an owner whom it has let go; a silent cloud sends nobody away', async () => {
  vi.useFakeTimers();
  const ask = vi.spyOn(TestBed.inject(Homes), 'askNow');
  ask.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce('own').mockResolvedValue('foreign');
  sessions.watchSystem('77');
  for (const leaves of [0, 0, 1]) {
    await vi.advanceTimersByTimeAsync(60_000);
    expect(toRoot).toHaveBeenCalledTimes(leaves);
  }
  sessions.systemUnsub();
  vi.useRealTimers();
});

it('asks a cloud that was silent when somebody was removed until it answers', async () => {
  vi.useFakeTimers();
  await signedIn({ ...emptyAccount(), uid: 'anna', email: ANNA });
  const mac = '001D94061A01';
  await store.set('macAndName', `Home-crow-${mac}`);
  const ask = vi.spyOn(TestBed.inject(Homes), 'askNow').mockRejectedValue(new Error('offline'));
  sessions.watchSystem(mac);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).not.toHaveBeenCalled();
  systems.next({ records: [{ contractState: 'Accepted', activeUsers: [ANNA] }], isCurrent: true });
  systems.next({ records: [], isCurrent: true });
  systems.complete();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(toRoot).not.toHaveBeenCalled();
  ask.mockResolvedValue('locked');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(toRoot.mock.calls).toEqual([['/start-panel']]);
  sessions.systemUnsub();
  vi.useRealTimers();
});

it('leaves a system whose contract ends while it is open', async () => {
  sessions.watchSystem('9a');
  systems.next({ records: [{ contractState: 'Accepted' }], isCurrent: true });
  systems.next({ records: [], isCurrent: false });
  await settle();
  expect(toRoot).not.toHaveBeenCalled();
  systems.next({ records: [{ contractState: 'Ended' }], isCurrent: true });
  await settle();
  expect(toRoot.mock.calls).toEqual([['/start-panel']]);
  expect(told().toasts).toEqual(['The panel (9a) is deactivated.']);
  sessions.systemUnsub();
  expect(systems.observed).toBe(false);
});
