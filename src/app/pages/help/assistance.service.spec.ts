import { TestBed } from '@angular/core/testing';
import { Connection } from '#platform/network/connection';
import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { SessionService } from '#core/accounts/session.service';
import { frame } from '#testing/page';
import { AssistanceService } from './assistance.service.ts';
import { FirebaseChatService } from './chat.service.ts';
import { GeolocationService } from './geolocation.service.ts';

const offline = () => Promise.reject(new HttpFailure('No connection', 0));
const chat = { endSession: vi.fn(), endSessionLater: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: Connection, useValue: { follow: () => () => undefined } },
      { provide: FirebaseChatService, useValue: chat },
      { provide: GeolocationService, useValue: { start: () => undefined, stop: () => undefined } },
    ],
  });
});

it('a call that a logout could not end ends when the connection is back, whoever is signed in', async () => {
  const end = vi.fn(async () => undefined as void).mockImplementationOnce(offline);
  chat.endSession.mockImplementation(offline);
  chat.endSessionLater.mockResolvedValue(end);
  const session = { id: 'call' };
  await TestBed.inject(Store).write({ my_session_id: 'call', my_session: { session, step: 'ending' } });
  const assistance = TestBed.inject(AssistanceService);
  await assistance.resume();
  await expect(assistance.endForLogout()).rejects.toThrow('No connection');
  await TestBed.inject(SessionService).clearButPreferences();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(end).toHaveBeenCalledTimes(2);
});

it('ends the calls that were left behind, but for those of somebody else', async () => {
  const store = TestBed.inject(Store);
  await store.set('callsToEnd', ['own', 'foreign']);
  chat.endSession.mockImplementation(({ id }: { id: string }) => (id === 'own' ? Promise.resolve(true) : Promise.reject({ code: 'permission-denied' })));
  await TestBed.inject(AssistanceService).endLeftOver();
  expect(await store.get('callsToEnd')).toEqual(['foreign']);
});
