import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import { Gathered, valueOf } from '#core/reading/load';
import { SdkService } from '#sdk/sdk.service';
import { Outputs, type Output } from '#panel/outputs';
import { CrowPanel } from '#testing/crow-panel';
import { frame } from '#testing/page';
import { ControlContext } from '../control-context.ts';
import { LatestEvents } from './latest-events.ts';
import { PanelOutputs } from './panel-outputs.ts';

it('does not call a door locked that somebody has unlocked before the answer came', async () => {
  vi.useFakeTimers();
  const door: Output = { id: 1, name: 'Door', picture: '', isOn: false, isLock: true, isOffline: false };
  let answer!: () => void;
  const panel = {
    list: async () => new Gathered([{ ...door }]),
    switch: async (_: Output, isOn: boolean) => {
      door.isOn = isOn;
      await new Promise<void>(resolve => (answer = resolve));
    },
  };
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: SdkService, useValue: new CrowPanel() },
      { provide: Outputs, useValue: panel },
      ControlContext,
      LatestEvents,
      PanelOutputs,
    ],
  });
  await TestBed.inject(Store).write({ macAndName: 'Home-crow-1', access_token: 'token' });
  await TestBed.inject(ControlContext).current();
  const outputs = TestBed.inject(PanelOutputs);
  await outputs.reading.run();

  const locking = outputs.switch(door, true);
  await vi.advanceTimersByTimeAsync(10_000);
  door.isOn = false;
  await outputs.reading.run();
  answer();
  await locking;
  await vi.advanceTimersByTimeAsync(2000);
  expect(valueOf(outputs.reading)).toMatchObject([{ isOn: false }]);
});
