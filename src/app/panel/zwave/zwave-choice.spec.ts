import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import type { AccountRecord } from '#core/records/records';
import { frame, signedIn } from '#testing/page';
import { ZwaveChoice } from './zwave-choice.ts';

it('changes only the entry of this person and this panel, as it is by then', async () => {
  TestBed.configureTestingModule({ providers: [...frame(), ZwaveChoice] });
  const store = TestBed.inject(Store);
  const others = [
    { userEmail: 'kari@example.com', serial: 'C4B1N0', devices: ['4'], show: true },
    { userEmail: 'anna@example.com', serial: 'OTHER', devices: ['7'], show: false },
  ];
  await store.write({ macAndName: 'Cabin-tyco-C4B1N0', zWaveDevices: others });
  await signedIn({ uid: 'anna', email: 'anna@example.com' } as AccountRecord);
  const choice = TestBed.inject(ZwaveChoice);
  expect(await choice.read()).toBeUndefined();
  const tick = (id: string) => choice.change(({ devices }) => ({ devices: [...devices, id] }));
  await Promise.all([choice.change(() => ({ show: true })), tick('5'), tick('4')]);
  const own = { userEmail: 'anna@example.com', serial: 'C4B1N0', devices: ['5', '4'], show: true };
  expect(await store.get('zWaveDevices')).toEqual([...others, own]);
  expect(await choice.read()).toEqual(own);
});
