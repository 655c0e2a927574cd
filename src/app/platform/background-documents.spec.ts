import { TestBed } from '@angular/core/testing';
import { BackendAuth } from './backend-auth.ts';
import { BackgroundDocuments } from './background-documents.ts';
import { Http, type HttpRequest } from './http.ts';
import { SETTINGS } from './settings.ts';

/** As seconds. */
const inMinutes = (minutes: number) => Date.now() / 1000 + minutes * 60;

it('renews the token by itself before it runs out, once, and writes texts and numbers as the store wants them', async () => {
  vi.spyOn(SETTINGS, 'localClouds', 'get').mockReturnValue(false);
  const sent: HttpRequest[] = [];
  const send = async (request: HttpRequest) => {
    sent.push(request);
    return request.address.includes('securetoken') ? { id_token: 'new', expires_in: '3600' } : {};
  };
  const idToken = vi.fn(async () => ({ token: 'old', claims: { exp: inMinutes(3) } }));
  const auth = { refreshToken: async () => ({ uid: 'anna', refreshToken: 'refresh' }), idToken };
  TestBed.configureTestingModule({
    providers: [
      { provide: BackendAuth, useValue: auth },
      { provide: Http, useValue: { send } },
    ],
  });
  const documents = TestBed.inject(BackgroundDocuments);
  await documents.set('Locations', 'a', { latitude: 59, timeStamp: 'now' });
  await documents.set('Locations', 'b', {});

  expect(sent.map(({ address }) => new URL(address).pathname.split('/').at(-1))).toEqual(['token', 'documents:commit', 'documents:commit']);
  expect(sent[1]!.headers['Authorization']).toBe('Bearer new');
  expect(JSON.stringify(sent[1]!.body)).toContain('"fields":{"latitude":{"doubleValue":59},"timeStamp":{"stringValue":"now"}}');
});
