import { TestBed } from '@angular/core/testing';
import { of } from 'rxjs';
import { frame } from '#testing/page';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { NetworkJoining } from './network-joining.ts';
import { PairingState } from './pairing-state.ts';

it.each([
  ['is told the home’s network, though the phone doesn’t name its own', false, [undefined, 'networks']],
  ['is there already when it was told before, and took minutes', true, ['cloud', 'hotspot']],
])('a camera that turns up %s', async (_, wasTold, expected) => {
  const found = { byInitStatus: 0 };
  const sdk = {
    startSearchService: async () => undefined,
    checkWifi: async () => '<unknown ssid>',
    listenForSearchedDevices: () => of(found),
    connectPhoneToWifi: async () => undefined,
    getDeviceNetInfo: async () => found,
    getWifiListSoftAp: async () => [{ wlanSSID: 'Home' }],
  };
  const ask = async (work: (phone: typeof sdk) => unknown) => work(sdk);
  TestBed.configureTestingModule({
    providers: [...frame(), NetworkJoining, PairingState, { provide: DahuaDevicesService, useValue: { ask, askPhone: ask } }],
  });
  const state = TestBed.inject(PairingState);
  state.label.set({ serial: 'S1', model: '', safetyCode: 'L2345678', networkCode: '' });
  state.info.set({} as never);
  state.hotspot.set('DAP-S1');
  state.wasTold.set(wasTold);
  expect([await TestBed.inject(NetworkJoining).byHotspot(''), state.card()]).toEqual(expected);
});
