import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { Areas } from './areas.service.ts';
import { ControlContext } from './control-context.ts';
import { HubAreas } from './hub-areas.ts';

it('a hub can be disarmed while its rooms are still on their way', async () => {
  vi.useFakeTimers();
  const rooms = [{ id: '1', roomName: 'Kitchen' }];
  const getHubInfo = ({ body }: { body: { more: string } }) =>
    body.more ? new Promise(resolve => setTimeout(() => resolve(rooms), 20_000)) : Promise.resolve({ id: '00F1', state: 'ARMED' });
  TestBed.configureTestingModule({ providers: [...frame(), Areas, ControlContext, HubAreas, { provide: SdkService, useValue: { getHubInfo } }] });
  await TestBed.inject(Store).write({ macAndName: 'Flat-ajax-00F1', ajaxToken: 'token', ajaxUID: 'anna' });
  const areas = TestBed.inject(Areas);
  void areas.reload();
  await vi.advanceTimersByTimeAsync(3500);
  expect([areas.selected()?.state, areas.panel()?.rooms]).toEqual(['armed', 'unknown']);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([areas.doubt(), areas.panel()?.rooms]).toEqual([undefined, [{ id: '1', name: 'Kitchen' }]]);
});
