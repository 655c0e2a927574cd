import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { Outputs } from './outputs.ts';

const openWith = async (sdk: object): Promise<Outputs> => {
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  await TestBed.inject(Store).write({ macAndName: 'Home-crow-1', access_token: 'token' });
  return TestBed.inject(Outputs);
};

it('a door whose answer was lost is as its cloud tells it, not as it was ordered just before', async () => {
  const door = { id: 1, name: 'Door', type: '64', state: false };
  const outputOnOff = vi.fn(async (isOn: boolean) => void (door.state = isOn));
  const outputs = await openWith({ getOutputs: async () => [door], outputOnOff });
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

it('a lock that was just opened isn’t taken for locked because its cloud lags', async () => {
  vi.useFakeTimers();
  const lock = { id: 1, name: 'Door', type: '161', state: true };
  const outputOnOff = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new HttpFailure('No connection', 0));
  const outputs = await openWith({ getOutputs: async () => [{ ...lock }], outputOnOff });
  const { found } = await outputs.list();
  await outputs.switch(found[0]!, false);
  setTimeout(() => (lock.state = false), 5000);
  const locking = outputs.switch(found[0]!, true).then(
    () => 'locked',
    () => 'failed',
  );
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await locking, outputOnOff.mock.calls.length]).toEqual(['failed', 2]);
});
