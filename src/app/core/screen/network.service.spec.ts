import { TestBed } from '@angular/core/testing';
import { Connection } from '#platform/network/connection';
import { frame, told } from '#testing/page';
import { NetworkService } from './network.service.ts';

it.each<[string, stateAt: Record<number, boolean>, reports: boolean[]]>([
  ['a short loss', { 0: true, 10: false, 4900: true }, [true, true]],
  ['a loss that is told several times', { 0: false, 4000: false, 8000: false }, [false]],
  ['a loss and the return', { 0: false, 5100: true }, [false, true]],
])('reports %s', (_, stateAt, reports) => {
  vi.useFakeTimers();
  let tell!: (isConnected: boolean) => void;
  TestBed.configureTestingModule({ providers: [...frame(), { provide: Connection, useValue: { follow: (changed: typeof tell) => (tell = changed) } }] });
  const network = TestBed.inject(NetworkService);
  const heard: boolean[] = [];
  network.subscribeConnectionStatus().subscribe(isOnline => heard.push(isOnline));
  expect(network.getConnected()).toBe(true);

  network.listenForConnectionChanges();
  for (const [time, isConnected] of Object.entries(stateAt)) setTimeout(() => tell(isConnected), Number(time));
  vi.advanceTimersByTime(20_000);

  expect(heard).toEqual(reports);
  expect(network.getConnected()).toBe(reports.at(-1));
  expect(told().toasts).toHaveLength(reports.includes(false) ? 1 : 0);
});

it('a phone that comes out of the pocket has the whole grace to connect again', () => {
  vi.useFakeTimers();
  let tell!: (isConnected: boolean) => void;
  TestBed.configureTestingModule({ providers: [...frame(), { provide: Connection, useValue: { follow: (changed: typeof tell) => (tell = changed) } }] });
  TestBed.inject(NetworkService).listenForConnectionChanges();
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  tell(false);
  vi.advanceTimersByTime(14_000);
  visibility.mockReturnValue('visible');
  document.dispatchEvent(new Event('visibilitychange'));
  vi.advanceTimersByTime(4900);
  expect(told().toasts).toEqual([]);
  vi.advanceTimersByTime(200);
  expect(told().toasts).toHaveLength(1);
  document.dispatchEvent(new Event('visibilitychange'));
  vi.advanceTimersByTime(20_000);
  expect(told().toasts).toHaveLength(1);
});
