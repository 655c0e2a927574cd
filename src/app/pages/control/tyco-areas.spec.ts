import { TestBed } from '@angular/core/testing';
import { changeSimulatedPhone } from '#platform/phone/simulated-phone';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { Areas } from './areas.service.ts';
import { ControlContext } from './control-context.ts';
import type { Order } from './panel-areas.ts';
import { TycoAreas } from './tyco-areas.ts';

/** A PowerManage server with one panel. */
class Server {
  status = { connected: true, partitions: [{ id: 1, state: 'DISARM', ready: true }] };
  info: object = { bypass_mode: 'manual_bypass', partitions: [{ id: 1, name: 'Cabin', exit_delay_time: 30 }] };
  /** What the panel does with an order that the server took. */
  follows = true;
  asked = 0;

  getTycoPanelStatusTyco = async () => (this.asked++, structuredClone(this.status));
  getPanelInfoTyco = async () => this.info;
  armTyco = async ({ body: { state } }: { body: { state: string } }) => {
    if (this.follows) this.status.partitions[0]!.state = state === 'DISARM' ? state : `EXITDELAY_${state}`;
  };
}

describe('PowerManage panel', () => {
  let server: Server;
  let areas: Areas;
  const start = async (version = 9) => {
    server = new Server();
    changeSimulatedPhone({ native: 'android' }); // browsers read it each minute
    TestBed.configureTestingModule({ providers: [...frame(), Areas, ControlContext, TycoAreas, { provide: SdkService, useValue: server }] });
    await TestBed.inject(Store).write({ macAndName: 'Cabin-tyco-1', sessionToken: 's', userToken: 'u', serverUrl: 'pm9.example.com', serverVersion: version });
    areas = TestBed.inject(Areas);
  };

  it.each<[string, Order, { ready: boolean; mode?: string; follows: boolean; isOpened?: boolean }, outcome: string]>([
    ['ready', 'arm', { ready: true, follows: true }, 'taken'],
    ['not ready by the last status, but armed', 'arm', { ready: false, follows: true }, 'taken'],
    ['not ready', 'stay', { ready: false, follows: false }, 'PANEL_NOT_READY'],
    ['opened since the last status', 'arm', { ready: true, follows: false, isOpened: true }, 'PANEL_NOT_READY'],
    ['arms with an open window', 'arm', { ready: false, mode: 'force_arm', follows: true }, 'taken'],
    ['whose readiness doesn’t matter when it is disarmed', 'disarm', { ready: false, follows: true }, 'taken'],
  ])('%s', async (_, order, { ready, mode = 'manual_bypass', follows, isOpened }, expected) => {
    await start();
    server.status.partitions[0]!.ready = ready;
    server.info = { ...server.info, bypass_mode: mode };
    server.follows = follows;
    await areas.reload();
    if (isOpened) server.status.partitions[0]!.ready = false;
    const answer = areas.vendor.send(areas.selected()!, order).then(
      () => 'taken',
      error => (areas.vendor.explain(error) as { text: string }).text,
    );
    expect(await answer).toBe(expected);
  });

  it('of an old server: its status tells everything', async () => {
    await start(4);
    server.status = { is_connected: true, exit_delay: 20, partitions: [{ partition: -1, state: 'AWAY', ready: true }] } as never;
    server.getPanelInfoTyco = () => Promise.reject(new Error('There is none'));
    await areas.reload();
    expect([areas.doubt(), areas.selected()]).toMatchObject([undefined, { id: -1, name: 'ALL', state: 'armed', exitDelay: 20 }]);
  });

  it.each([
    ['can’t be read', () => Promise.reject(new Error('Later'))],
    ['don’t come', () => new Promise<never>(() => undefined)],
  ])('is shown soon also when its names %s', async (_, names) => {
    vi.useFakeTimers();
    await start();
    server.getPanelInfoTyco = names;
    void areas.reload();
    await vi.advanceTimersByTimeAsync(3000);
    expect(areas.selected()).toMatchObject({ name: 'Area 1', state: 'disarmed' });
  });

  it.each([9, 4])('whose server (%s) talks nonsense is not taken for one without areas', async version => {
    await start(version);
    server.status = {} as never;
    await areas.reload();
    expect([areas.status(), areas.panel()]).toEqual(['failed', undefined]);
  });

  it('that isn’t connected is asked again for a minute', async () => {
    vi.useFakeTimers();
    await start();
    server.status.connected = false;
    await areas.reload();
    expect(areas.doubt()).toBe('disconnected');
    await vi.advanceTimersByTimeAsync(120_000);
    expect(server.asked).toBe(16);

    await areas.reload();
    server.status.connected = true;
    await vi.advanceTimersByTimeAsync(4000);
    expect(areas.doubt()).toBeUndefined();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(server.asked).toBe(18);
  });

  it('was read before the app went away for long: that isn’t certain until all of it is read anew', async () => {
    vi.useFakeTimers();
    await start();
    await areas.reload();
    const late = { ...server.info, partitions: [{ id: 1, name: 'Lodge' }] };
    server.getPanelInfoTyco = () => new Promise(resolve => setTimeout(() => resolve(late), 500));
    vi.setSystemTime(Date.now() + 3_600_000);
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.advanceTimersByTimeAsync(100);
    expect([areas.doubt(), areas.selected()?.name]).toEqual(['old', 'Cabin']);
    await vi.advanceTimersByTimeAsync(500);
    expect([areas.doubt(), areas.selected()?.name]).toEqual([undefined, 'Lodge']);
  });
});
