import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { Outputs } from './outputs.ts';

it('a door whose answer was lost is as its cloud tells it, not as it was ordered just before', async () => {
  const door = { id: 1, name: 'Door', type: '64', state: false };
  const outputOnOff = vi.fn(async (isOn: boolean) => void (door.state = isOn));
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: { getOutputs: async () => [door], outputOnOff } }] });
  await TestBed.inject(Store).write({ macAndName: 'Home-crow-1', access_token: 'token' });
  const outputs = TestBed.inject(Outputs);
  const shown = async () => (await outputs.list()).found[0]!;
  await outputs.switch(await shown(), true);
  outputOnOff.mockImplementation(async isOn => {
    door.state = isOn;
    throw new HttpFailure('No connection', 0);
  });
  await outputs.switch(await shown(), false);
  expect(await shown()).toMatchObject({ isOn: false });
  expect(outputOnOff).toHaveBeenCalledTimes(2);
});
