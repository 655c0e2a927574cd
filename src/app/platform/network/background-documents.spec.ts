import { TestBed } from '@angular/core/testing';
import { SETTINGS } from '#platform/settings';
import { BackendAuth } from './backend-auth.ts';
import { BackgroundDocuments } from './background-documents.ts';
import { Http, type HttpRequest } from './http.ts';

it('gets a token by itself, once, and writes texts and numbers as the store wants them; a change goes on after a logout', async () => {
  vi.spyOn(SETTINGS, 'localClouds', 'get').mockReturnValue(false);
  const sent: HttpRequest[] = [];
  const send = async (request: HttpRequest) => {
    sent.push(request);
    return request.address.includes('securetoken') ? { id_token: 'new', expires_in: '3600' } : {};
  };
  const auth = { refreshToken: vi.fn(async () => ({ uid: 'anna', refreshToken: 'refresh' })) };
  TestBed.configureTestingModule({
    providers: [
      { provide: BackendAuth, useValue: auth },
      { provide: Http, useValue: { send } },
    ],
  });
  const documents = TestBed.inject(BackgroundDocuments);
  await documents.set('Locations', 'a', { latitude: 59, timeStamp: 'now' });
  const end = await documents.changeLater('AssistanceSessions', 'call', { active: false });
  auth.refreshToken.mockRejectedValue(new Error('Nobody is signed in'));
  await end();

  expect(sent.map(({ address }) => new URL(address).pathname.split('/').at(-1))).toEqual(['token', 'documents:commit', 'documents:commit']);
  expect(sent[1]!.headers['Authorization']).toBe('Bearer new');
  expect(JSON.stringify(sent[1]!.body)).toContain('"fields":{"latitude":{"doubleValue":59},"timeStamp":{"stringValue":"now"}}');
  expect(sent[2]!.headers['Authorization']).toBe('Bearer new');
  expect(JSON.stringify(sent[2]!.body)).toContain('"fields":{"active":{"booleanValue":false}}},"updateMask":{"fieldPaths":["active"]}');
});
