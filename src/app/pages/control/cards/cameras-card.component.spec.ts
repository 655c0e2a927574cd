import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { Store } from '#platform/store';
import { Gathered } from '#core/reading/load';
import { DahuaDevice } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { click, enterPage, settle } from '#testing/page';
import { CardOrder } from '../card-order.ts';
import { ControlContext } from '../control-context.ts';
import { CamerasCardComponent } from './cameras-card.component.ts';

const KEY = 'controlPageDahuaDevices-1';
const entry = (deviceId: string, channelId: string, show: boolean) => ({
  deviceName: deviceId,
  channelName: 'Old name',
  deviceId,
  channelId,
  show,
  image: null,
});
const camera = (deviceId: string, ...names: string[]) =>
  DahuaDevice.parse({ deviceId, status: 'online', channels: names.map((channelName, channelId) => ({ channelId, channelName, status: 'online' })) });
const cut = new Error('Only 1 of 2 cameras were listed');
const devices = { canPlay: signal(true), restarts: new Subject(), getDevicesList: vi.fn(), ask: vi.fn() };

async function open(...entries: ReturnType<typeof entry>[]): Promise<HTMLElement> {
  await new Store().write({ macAndName: 'Home-crow-1', [KEY]: entries });
  const page = await enterPage(CamerasCardComponent, { providers: [CardOrder, ControlContext, { provide: DahuaDevicesService, useValue: devices }] });
  await TestBed.inject(ControlContext).current();
  await settle();
  return page;
}
const namesIn = (page: HTMLElement) => [...page.querySelectorAll('.caption > span')].map(({ textContent }) => textContent.trim());
const stored = async () => (await new Store().get(KEY))!.map(({ deviceId, channelId }) => deviceId + channelId);

beforeEach(() => {
  devices.getDevicesList.mockReset().mockResolvedValue(new Gathered([camera('a', 'Hall'), camera('b', 'Terrace', 'Drive')]));
  devices.ask.mockReset().mockReturnValue(new Promise(() => undefined));
});

it('shows the chosen channels in their order, and forgets the cameras that have gone', async () => {
  const page = await open(entry('b', '1', true), entry('gone', '0', true), entry('b', '0', false), entry('b', '7', true), entry('a', '0', true));
  expect(namesIn(page)).toEqual(['Drive', 'Hall']);
  expect(await stored()).toEqual(['b1', 'b0', 'b7', 'a0']);
});

it('keeps what was chosen while the cameras were being listed', async () => {
  devices.getDevicesList.mockImplementation(async () => {
    await new Store().write({ [KEY]: [entry('gone', '0', true), entry('new', '0', true)] });
    return new Gathered([camera('a', 'Hall')]);
  });
  await open(entry('gone', '0', true));
  expect(await stored()).toEqual(['new0']);
});

it('keeps the choice when not all cameras were listed, or none', async () => {
  devices.getDevicesList.mockResolvedValue(new Gathered([camera('a', 'Hall')], cut));
  const page = await open(entry('b', '1', true), entry('a', '0', true));
  expect(namesIn(page)).toEqual(['Hall']);
  devices.getDevicesList.mockRejectedValue(cut);
  await click(page, 'ion-button', 'Retry');
  expect(await stored()).toEqual(['b1', 'a0']);
});

it('asks nobody, and isn’t there, when no channel was chosen', async () => {
  const page = await open(entry('a', '0', false));
  expect([page.textContent.trim(), devices.getDevicesList.mock.calls]).toEqual(['', []]);
});
