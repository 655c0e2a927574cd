import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http-request';
import { SdkService } from '#sdk/sdk.service';
import { enterPage, click, find, frame, settle, told } from '#testing/page';
import type { CrowZone } from './crow-zone.ts';
import { CrowZonesComponent } from './crow-zones.component.ts';
import { CrowZones, type CrowPanel } from './crow-zones.service.ts';
import { ZoneActions } from './zone-actions.ts';

const panel: CrowPanel = { type: 'crow', key: 'Home-crow-1', id: '1', name: 'Home', crow: { token: 'token', control_panel_mac: '1' } };
const window: CrowZone = { id: 3, name: 'Kitchen window', type: 50, state: false, bypass: false, supervision_alarm: false, areas: [0, 1, 2, 3, 4] };
const service = { list: vi.fn(), areas: vi.fn(), one: vi.fn(), bypass: vi.fn() };

describe('zones of a Crow panel', () => {
  beforeEach(() => {
    for (const call of Object.values(service)) call.mockReset();
    service.list.mockResolvedValue([window]);
    service.areas.mockResolvedValue(new Map([0, 1, 2, 3, 4].map(id => [id, `Area ${'ABCDE'[id]}`])));
  });
  const enter = () => enterPage(CrowZonesComponent, { providers: [ZoneActions, { provide: CrowZones, useValue: service }], inputs: { panel } });
  const touch = async (page: HTMLElement) => {
    const toggle = find(page, 'ion-toggle') as HTMLIonToggleElement;
    toggle.checked = !toggle.checked;
    toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: toggle.checked } }));
    await settle();
    return toggle;
  };

  it('are never none because they could not be read', async () => {
    service.list.mockRejectedValueOnce(new Error('offline')).mockResolvedValue([]);
    const page = await enter();
    expect(page.textContent).not.toContain('No zone');
    await click(page, 'app-load-failed ion-button');
    expect(page.textContent).toContain('No zone has been added to the system');
  });

  it('are shown when only the names of the areas are missing, with a way to read these', async () => {
    service.areas.mockRejectedValueOnce(new Error('offline'));
    const page = await enter();
    expect(find(page, 'ion-card', 'Kitchen window').textContent).not.toContain('Area');
    await click(page, 'app-load-failed ion-button');
    expect(find(page, 'ion-card', 'Kitchen window').textContent).toContain('Area E');
    expect(service.list).toHaveBeenCalledTimes(1);
  });

  it('show after a bypass what the panel says now', async () => {
    service.one.mockResolvedValue({ ...window, bypass: true, state: true });
    const page = await enter();
    expect((await touch(page)).checked).toBe(true);
    expect(service.bypass.mock.calls).toEqual([[panel, window, true]]);
    expect(find(page, 'ion-card.is-armed').textContent).toMatch(/OPEN.*Area A/s);
  });

  it.each([
    ['go back when the bypass failed', () => service.list.mockResolvedValue([window]), false],
    ['are marked as old when nobody knows whether one is bypassed', () => service.list.mockRejectedValue(new Error('offline')), true],
  ])('%s', async (_, lose, isOld) => {
    service.bypass.mockRejectedValue(new Error('offline'));
    const page = await enter();
    lose();
    expect((await touch(page)).checked).toBe(false);
    expect(told().toasts).toEqual(['Something went wrong']);
    expect(!!page.querySelector('app-load-failed')).toBe(isOld);
  });
});

it('a bypass whose answer was lost is as the panel tells it, once it tells what was ordered just before', async () => {
  vi.useFakeTimers();
  const zone = { ...window, bypass: false };
  const bypass = vi.fn(async ({ body }: { body: { bypass: boolean } }) => void setTimeout(() => (zone.bypass = body.bypass), 3000));
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: { getZoneById: async () => ({ ...zone }), bypass } }] });
  const zones = TestBed.inject(CrowZones);
  await zones.bypass(panel, zone, true);
  bypass.mockRejectedValueOnce(new HttpFailure('No connection', 0));
  const guarding = zones.bypass(panel, zone, false).catch(() => 'failed');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await guarding).toBe('failed');

  bypass.mockImplementationOnce(async ({ body }) => {
    zone.bypass = body.bypass;
    throw new HttpFailure('No connection', 0);
  });
  await zones.bypass(panel, zone, false);
  expect(await zones.one(panel, zone)).toMatchObject({ bypass: false });
});
