import { TestBed } from '@angular/core/testing';
import type { OpenPanel } from '#core/accounts/session.service';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { INTERVALS } from './chart-intervals.ts';
import { Sensors } from './sensors.service.ts';

const CROW = { type: 'crow', crow: { token: 'crow', control_panel_mac: 'aabb' } } as OpenPanel;
const POWERMANAGE = { type: 'tyco', tyco: { uToken: 'u', sToken: 's', url: 'pm.example.com', apiVersion: 9 } } as OpenPanel;
const sdk = { getZones: vi.fn(), getMeasurementsByDevice: vi.fn(), getDevicesTyco: vi.fn(), getMeteoTyco: vi.fn() };

let sensors: Sensors;
beforeEach(() => {
  for (const call of Object.values(sdk)) call.mockReset();
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  sensors = TestBed.inject(Sensors);
});

const listed = async (panel: OpenPanel) =>
  Object.fromEntries(
    (await sensors.kinds(panel)).found.map(({ label, sensors }) => [label, sensors.map(({ id, name, interface_id }) => `${id} ${name} ${interface_id}`)]),
  );

it('sorts the zones of a Crow panel by what they measure', async () => {
  const zone = (id: number, name: string, type: number, unit_type?: number) => ({ id, name, type, dect_id: unit_type ? { unit_type } : null });
  sdk.getZones.mockResolvedValue([
    zone(1, 'cellar', 58, 270),
    zone(2, 'Outside', 65, 32753),
    zone(3, 'Attic', 0, 65),
    zone(4, 'Hall', 61),
    zone(5, 'Bath', 61, 271), // what its radio unit measures comes first
    zone(6, 'Door', 50),
  ]);
  expect(await listed(CROW)).toEqual({
    temperature: ['3 Attic 32533', '4 Hall (temperature) 61', '2 Outside 32533', '1 cellar 32533'],
    humidity: ['5 Bath 32532', '4 Hall (humidity) 61'],
    air_pressure: ['4 Hall (pressure) 61'],
    air_quality: ['4 Hall 61'],
  });
});

it('names the PowerManage devices that measure the temperature', async () => {
  const device = (device_number: number, name: string | null, traits: object, subtype = 'MOTION_DUAL') => ({
    id: device_number,
    device_number,
    name,
    subtype,
    traits,
  });
  const meteo_info = { temperature: { value: 20 } };
  sdk.getDevicesTyco.mockResolvedValue([
    device(1, 'Porch', { meteo_info }),
    device(2, 'Door', {}),
    device(3, '', { meteo_info, location: { name: 'Kitchen' } }),
    device(4, null, { meteo_info }),
    device(5, null, { meteo_info }, 'S_SMOKE_AND_HEAT'),
  ]);
  expect(await listed(POWERMANAGE)).toEqual({
    temperature: ['5 Apollo Smoke and Heat Detector (#5) 0', '3 Kitchen (#3) 0', '4 Motion dual (#4) 0', '1 Porch 0'],
  });
});

it('reads the values of all kinds, the oldest first', async () => {
  sdk.getZones.mockResolvedValue([{ id: 4, name: 'Hall', type: 61 }]);
  const measured = (panel_time: string, temperature: number | null) => ({
    _id: { panel_time, dect_interface: 61 },
    temperature,
    humidity: 4120,
    air_pressure: 1013,
    gas_value: 46,
  });
  sdk.getMeasurementsByDevice.mockResolvedValue([
    measured('2026-03-14T08:00:00Z', 2150),
    measured('2026-03-14T07:00:00Z', null),
    measured('2026-03-14T06:00:00Z', -512),
  ]);
  const [interval] = INTERVALS.crow.all;
  const series = await Promise.all((await sensors.kinds(CROW)).found.map(kind => sensors.series(CROW, kind, kind.sensors[0]!, interval!)));
  expect(series.map(points => points?.map(({ value }) => value))).toEqual([
    [-5.12, 21.5],
    [41.2, 41.2, 41.2],
    [1013, 1013, 1013],
    [46, 46, 46],
  ]);
  expect(series[0]![0]!.time).toEqual(new Date('2026-03-14T06:00:00Z'));
  expect(sdk.getMeasurementsByDevice).toHaveBeenCalledWith({
    token: 'crow',
    control_panel_mac: 'aabb',
    output_id: 4,
    interface_id: 61,
    type: 'zone',
    body: { duration: '1hour' },
  });
});

it('takes the times of PowerManage as UTC, and tells no record from a failure', async () => {
  sdk.getDevicesTyco.mockResolvedValue([{ id: 7, device_number: 3, name: 'Porch', traits: { meteo_info: { temperature: { value: 20 } } } }]);
  const [kind] = (await sensors.kinds(POWERMANAGE)).found;
  const read = () => sensors.series(POWERMANAGE, kind!, kind!.sensors[0]!, INTERVALS.tyco.all[1]!);
  sdk.getMeteoTyco.mockResolvedValueOnce([{ temperature: [{ date: '2026-03-14 06:42:10', value: 21.5 }] }]);
  expect(await read()).toEqual([{ time: new Date('2026-03-14T06:42:10Z'), value: 21.5 }]);
  expect(sdk.getMeteoTyco).toHaveBeenCalledWith(expect.objectContaining({ period: '7', zones: 3, metrics: 'temperature' }));
  sdk.getMeteoTyco.mockResolvedValueOnce([]);
  expect(await read()).toBeUndefined();
  for (const strange of [{ error: 'busy' }, [{ temperature: [{ date: 'yesterday', value: 20 }] }]]) {
    sdk.getMeteoTyco.mockResolvedValueOnce(strange);
    await expect(read()).rejects.toThrow();
  }
});
