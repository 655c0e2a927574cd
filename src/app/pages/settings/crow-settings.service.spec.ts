import { TestBed } from '@angular/core/testing';
import { frame } from '#testing/page';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { CrowSettings } from './crow-settings.service.ts';

afterEach(() => vi.useRealTimers());

it('a second emergency number, and a new place, leave what was changed just before, though the cloud tells it late', async () => {
  vi.useFakeTimers();
  const stored = { phone: ['112', '', ''], name: 'Home' };
  let told = structuredClone(stored);
  const later = () => setTimeout(() => (told = structuredClone(stored)), 5000);
  const update = ({ body }: { body: Partial<typeof stored> }) => {
    Object.assign(stored, { ...(body.phone && { phone: body.phone }), ...(body.name && { name: body.name }) });
    later();
  };
  const sdk = {
    getCommunicationDects: async () => ({ phone: told.phone }),
    getPanelById: async () => ({ name: told.name }),
    updateCommunicationDects: vi.fn(async (params: { body: Partial<typeof stored> }) => update(params)),
    updatePanelName: vi.fn(async (params: { body: Partial<typeof stored> }) => update(params)),
    updatePanelLocation: vi.fn(async (params: { body: Partial<typeof stored> }) => update(params)),
  };
  TestBed.configureTestingModule({ providers: [...frame(), CrowSettings, { provide: SdkService, useValue: sdk }] });
  await TestBed.inject(Store).write({ macAndName: 'Home-crow-1', access_token: 'token' });
  const settings = TestBed.inject(CrowSettings);
  const finish = async (work: Promise<unknown>) => {
    await vi.advanceTimersByTimeAsync(10_000);
    await work;
  };

  await settings.changePhone(1, '+4790000001', ['']);
  expect(await settings.phones()).toEqual(['112', '+4790000001', '']);
  await finish(settings.changePhone(2, '+4790000002', ['']));
  expect(stored.phone).toEqual(['112', '+4790000001', '+4790000002']);

  await settings.rename('Villa');
  expect(await settings.record()).toMatchObject({ name: 'Villa' });
  await finish(settings.move({ lat: 60, lng: 10 }));
  expect(stored.name).toBe('Villa');
  expect(await settings.record()).toMatchObject({ latitude: 60, longitude: 10 });
});
