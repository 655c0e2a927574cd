import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { AuthService } from '#core/accounts/auth.service';
import { emptyAccount } from '#core/records/records';
import { frame, settle, signedIn } from '#testing/page';
import { LogoutService } from './logout.service.ts';
import { SessionWatch } from './session-watch.ts';

const logout = { expire: vi.fn(async () => undefined), leaveTab: vi.fn(async () => undefined) };

it.each([
  ['goes on with the same person', { uid: 'anna' }, [0, 0]],
  ['ends when the backend has ended it', null, [1, 0]],
  ['ends in this tab alone when somebody else has registered in another one', { uid: 'nora' }, [0, 1]],
])('the session %s', async (_, user, [expired, left]) => {
  const authStateCheck = new Subject<{ uid: string } | null>();
  TestBed.configureTestingModule({
    providers: [...frame(), { provide: AuthService, useValue: { authStateCheck } }, { provide: LogoutService, useValue: logout }],
  });
  await signedIn({ ...emptyAccount(), uid: 'anna' });
  TestBed.inject(SessionWatch);
  vi.clearAllMocks();
  authStateCheck.next(user);
  await settle();
  expect([logout.expire.mock.calls.length, logout.leaveTab.mock.calls.length]).toEqual([expired, left]);
});
