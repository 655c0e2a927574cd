import { click, enterPage } from '#testing/page';
import { withBypass, type TycoDevice } from './tyco-device.ts';
import { TycoDevicesComponent } from './tyco-devices.component.ts';
import { TycoDevices, type TycoPanel } from './tyco-devices.service.ts';
import { ZoneActions } from './zone-actions.ts';

const tyco = { uToken: 'user', sToken: 'session', url: 'server.example.com', apiVersion: 9, panelSerial: '9A' };
const panel: TycoPanel = { type: 'tyco', key: 'Cabin-tyco-1', id: '1', name: 'Cabin', tyco };
const door: TycoDevice = { id: 101, device_number: 1, device_type: 'ZONE', name: 'Front door', traits: { bypass: { enabled: false } } };

// What the control page knows of the panel decides; when it was left too soon, the panel itself.
it.each([
  { known: true, ofPanel: false, switches: 1 },
  { known: false, ofPanel: true, switches: 0 },
  { known: undefined, ofPanel: true, switches: 1 },
  { known: undefined, ofPanel: false, switches: 0 },
])('lets bypass a device only where the panel allows it: $known, $ofPanel', async ({ known, ofPanel, switches }) => {
  const service = { list: async () => [door], about: async () => ({ model: '', canBypass: ofPanel }), canBypass: async () => known };
  const page = await enterPage(TycoDevicesComponent, { providers: [ZoneActions, { provide: TycoDevices, useValue: service }], inputs: { panel } });
  expect(page.textContent).toContain('Front door');
  expect(page.querySelectorAll('ion-toggle')).toHaveLength(switches);
});

it('says so when nobody knows whether devices can be bypassed: one that is would look guarded', async () => {
  const about = vi.fn().mockRejectedValueOnce(new Error('Later')).mockResolvedValue({ model: '', canBypass: true });
  const service = { list: async () => [withBypass(door, true)], about, canBypass: async () => undefined };
  const page = await enterPage(TycoDevicesComponent, { providers: [ZoneActions, { provide: TycoDevices, useValue: service }], inputs: { panel } });
  expect(page.textContent).toContain('Front door');
  await click(page, 'app-load-failed ion-button', 'Retry');
  expect((page.querySelector('ion-toggle') as HTMLIonToggleElement).checked).toBe(true);
});
