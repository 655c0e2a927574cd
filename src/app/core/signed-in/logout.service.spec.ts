import { TestBed } from '@angular/core/testing';
import { EMPTY } from 'rxjs';
import { Push } from '#platform/phone/push';
import { Store } from '#platform/store';
import { AuthService } from '#core/accounts/auth.service';
import { FirebaseService } from '#core/records/firebase.service';
import { emptyAccount } from '#core/records/records';
import { Navigation } from '#core/screen/navigation';
import { SdkService } from '#sdk/sdk.service';
import { frame, told } from '#testing/page';
import { LogoutService } from './logout.service.ts';

const silent = () => new Promise<never>(() => undefined);
const failing = () => Promise.reject(new Error('Out of order'));

it.each<[string, cloud: () => Promise<unknown>, waits: number]>([
  ['answer', async () => ({}), 0],
  ['fail', failing, 0],
  ['are silent', silent, 10_000],
])('lets the user out when the clouds %s', async (_, cloud, waits) => {
  vi.useFakeTimers();
  const [logoutCrow, logoutTyco, deleteFCMtoken, replaceToken, logoutUser] = [vi.fn(cloud), vi.fn(cloud), vi.fn(cloud), vi.fn(cloud), vi.fn(cloud)];
  const toRoot = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: SdkService, useValue: { logoutCrow, logoutTyco } },
      { provide: FirebaseService, useValue: { deleteFCMtoken } },
      { provide: AuthService, useValue: { logoutUser } },
      { provide: Push, useValue: { messages: EMPTY, clearAll: async () => undefined, replaceToken } },
      { provide: Navigation, useValue: { toRoot } },
    ],
  });
  const store = TestBed.inject(Store);
  const panel = { pType: 'tyco', userToken: 'U', sessionToken: 'S', serverUrl: 'pm9.example.com', serverVersion: 9 } as const;
  await store.write({ ...panel, user: { ...emptyAccount(), email: 'anna@example.com' }, fcm_token: 'phone', access_token: 'crow' });

  const logout = TestBed.inject(LogoutService);
  const out = Promise.all([logout.logout(), logout.logout()]);
  await vi.advanceTimersByTimeAsync(waits);
  await out;

  expect(logoutCrow.mock.calls).toEqual([[{ token: 'crow' }]]);
  expect(logoutTyco.mock.calls).toEqual([[{ uToken: 'U', sToken: 'S', url: 'pm9.example.com', apiVersion: 9 }]]);
  expect(deleteFCMtoken.mock.calls).toEqual([['anna@example.com', 'phone']]);
  expect(logoutUser).toHaveBeenCalledTimes(1);
  expect(toRoot.mock.calls).toEqual([['/login']]);
  expect(told().toasts).toEqual(['Successfully logged out']);
  expect(told().log).toHaveLength(waits || cloud === failing ? 5 : 0);
  // As long as the phone's push token lives, the next user needs another.
  expect(await store.read('user', 'fcm_token')).toEqual({ user: null, fcm_token: waits || cloud === failing ? '' : null });
});

it('keeps a call for help for the next sign-in, also when the backend has ended the session', async () => {
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: Push, useValue: { messages: EMPTY, clearAll: async () => undefined, replaceToken: async () => undefined } },
      { provide: Navigation, useValue: { toRoot: async () => true } },
    ],
  });
  const store = TestBed.inject(Store);
  await store.set('my_session_id', 'own');
  await TestBed.inject(LogoutService).expire();
  expect(await store.read('my_session_id', 'callsToEnd')).toEqual({ my_session_id: null, callsToEnd: ['own'] });
});
