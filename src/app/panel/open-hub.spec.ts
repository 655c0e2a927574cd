import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/http-request';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { CurrentPanel } from './current-panel.ts';
import { OpenHub } from './open-hub.ts';

const panel = { type: 'ajax', hubId: '00F1', userId: 'anna', ajax: { token: 'token', apiKey: 'key' } };
const listed = ['c', 'a', 'e', 'b', 'd'].map(id => ({ id, deviceType: id === 'a' ? 'Socket' : 'DoorProtect' }));
const detail = (id: string) => ({ ...listed.find(device => device.id === id)!, deviceName: id.toUpperCase(), whatever: 7 });

describe('devices of the open hub', () => {
  let asked: string[];
  let running: number;
  let most: number;
  let refuse: (id: string) => HttpFailure | undefined;
  const getHubInfo = async ({ body }: { body: { more: string } }) => {
    asked.push(body.more);
    most = Math.max(most, ++running);
    await new Promise(resolve => setTimeout(resolve, 1));
    running--;
    if (body.more === 'devices') return listed;
    const id = body.more.split('/')[1]!;
    const failure = refuse(id);
    if (failure) throw failure;
    return detail(id);
  };

  beforeEach(() => {
    [asked, running, most, refuse] = [[], 0, 0, () => undefined];
    const providers = [
      { provide: SdkService, useValue: { getHubInfo, unlinkDeviceAjax: async () => undefined } },
      { provide: CurrentPanel, useValue: { read: async () => panel } },
    ];
    TestBed.configureTestingModule({ providers: [...frame(), ...providers] });
  });
  const ids = async (...wanted: Parameters<OpenHub['devices']>) => (await TestBed.inject(OpenHub).devices(...wanted)).found.map(({ id }) => id).join('');

  it('come whole, in order and a few at a time; who asks meanwhile costs nothing', async () => {
    const hub = TestBed.inject(OpenHub);
    const [all, sockets] = await Promise.all([hub.devices(), ids(({ deviceType }) => deviceType === 'Socket')]);
    expect(all.found).toEqual(['a', 'b', 'c', 'd', 'e'].map(detail));
    expect(sockets).toBe('a');
    expect(asked).toHaveLength(6);
    expect(most).toBeLessThanOrEqual(4);
  });

  it('are read anew after a command, also while they are being read', async () => {
    const before = ids();
    await TestBed.inject(OpenHub).unpair({ id: 'x' });
    await ids();
    await before;
    expect(asked.filter(more => more === 'devices')).toHaveLength(2);
  });

  it.each([
    ['one that fails leaves the others', 500, 'abde', 6],
    ['too many requests end the reading', 429, '', 4],
  ])('%s', async (_, status, found, requests) => {
    refuse = id => (status === 429 || id === 'c' ? new HttpFailure('refused', status) : undefined);
    const reading = TestBed.inject(OpenHub).devices();
    if (found) expect(await reading).toMatchObject({ found: [...found].map(detail), failure: { status } });
    else await expect(reading).rejects.toMatchObject({ status });
    expect(asked).toHaveLength(requests);
  });
});
