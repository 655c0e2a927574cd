import { TestBed } from '@angular/core/testing';
import { Http, type HttpRequest } from '#platform/network/http';
import { Device } from '#platform/phone/device';
import { sendRequest } from '#sdk/request';
import { REQUESTS, type RequestName } from '#sdk/requests';
import { NexaService } from './nexa.service.ts';

const place = { token: 'T', bridgeId: 'A/B' };

function open(platform: string, reply?: unknown) {
  const sent: HttpRequest[] = [];
  TestBed.configureTestingModule({
    providers: [
      { provide: Device, useValue: { platform, isNative: platform !== 'web' } },
      { provide: Http, useValue: { send: async (request: HttpRequest) => (sent.push(request), reply) } },
    ],
  });
  return { nexa: TestBed.inject(NexaService), sent };
}

it.each([
  ['ios', 'Bearer T'],
  ['android', 'Basic T'],
  ['web', 'Basic T'],
])('speaks to the servers as they expect it from %s', async (platform, Authorization) => {
  const { nexa, sent } = open(platform);
  await nexa.order('editNodeNexa', { ...place, nodeId: '7', body: { roomId: '' } });
  const address = expect.stringMatching(/\/to\/A%2FB\/v1\/nodes\/7$/);
  expect(sent).toEqual([{ method: 'POST', address, headers: { 'Content-Type': 'application/json', Authorization }, body: { json: { roomId: '' } } }]);
});

it('takes no command for done that never reached the bridge, and no strange answer for a sign-in', async () => {
  const { nexa } = open('web', { cloudResult: 'NotConnected' });
  await expect(nexa.order('controlNodeNexa', { ...place, nodeId: '7', body: { cap: 'switchBinary', value: true } })).rejects.toThrow('not connected');
  TestBed.resetTestingModule();
  await expect(open('web', {}).nexa.authToNexa('x', 'y')).rejects.toThrow('not accepted');
});

it('has complete requests, also those that no page needs yet', async () => {
  const names = (Object.keys(REQUESTS) as RequestName[]).filter(name => REQUESTS[name].vendor === 'Nexa');
  const sent: HttpRequest[] = [];
  const fields = 'name backURL roomId command scenid cmd commands iconUrl color cap value email password'.split(' ').map(name => [name, 'x']);
  const params = { ...place, scheme: 'Basic', what: 'x', nodeId: 'x', roomId: 'x', id: 'x', run: 'x', step: 'x', body: Object.fromEntries(fields) };
  for (const name of names) await sendRequest(name, params, { isPhone: false, send: async request => void sent.push(request) });
  expect(sent).toHaveLength(19);
  expect(JSON.stringify(sent)).not.toMatch(/\{\w+\}|undefined/);
});
