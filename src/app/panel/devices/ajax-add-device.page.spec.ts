import { Component, inject } from '@angular/core';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { load } from '#core/reading/load';
import { SdkService } from '#sdk/sdk.service';
import type { AjaxRoom } from '#panel/hub/hub-records';
import { click, enterPage, find, inModal, told, type } from '#testing/page';
import { newDevice } from '#cloud/hub/device-types';
import { AjaxAddDevicePage } from './ajax-add-device.page.ts';

interface Sent {
  body: { more: string };
}
const offline = new HttpFailure('Offline', 0);

/** The names of the hub's devices, by their ids. */
let names: Record<string, string>;
let rooms: AjaxRoom[];
let groups: object[] | Error;
let page: HTMLElement;
const closed = vi.fn();
const linkDeviceAjax = vi.fn<(sent: { body: object }) => Promise<unknown>>();
const updateDeviceAjax = vi.fn<(sent: { body: object }) => Promise<unknown>>();

const getHubInfo = async ({ body: { more } }: Sent): Promise<unknown> => {
  if (!more) return { state: 'DISARMED', groupsEnabled: true };
  if (more === 'devices') return Object.keys(names).map(id => ({ id }));
  if (more !== 'groups') return newDevice({ id: more.slice(8), deviceType: 'Socket', deviceName: names[more.slice(8)]!, roomId: '1', groupId: null });
  if (groups instanceof Error) throw groups;
  return groups;
};

@Component({ template: `<app-ajax-add-device [rooms]="rooms" />`, imports: [AjaxAddDevicePage] })
class ListPage {
  readonly rooms = load(async () => rooms, { onError: vi.fn() });

  constructor() {
    void inject(Store).write({ macAndName: 'Flat-ajax-00F1', ajaxToken: 'token', ajaxUID: 'anna' });
    void this.rooms.run();
  }
}

async function enter(name = 'Garage', id = '5E90A3'): Promise<void> {
  page = await enterPage(ListPage, { providers: [{ provide: SdkService, useValue: { getHubInfo, linkDeviceAjax, updateDeviceAjax } }, inModal(closed)] });
  await type(page, 'ion-input', name);
  await type(page, 'ion-input:nth-of-type(2)', id);
}
const button = () => find(page, 'ion-button', 'Add device') as HTMLIonButtonElement;
const add = () => click(page, 'ion-button', 'Add device');

beforeEach(() => {
  names = { old: 'Garage' };
  rooms = ['1', '2'].map(id => ({ id, roomName: `Room ${id}` }));
  groups = [{ id: '8', groupName: 'Indoors' }];
  closed.mockReset();
  linkDeviceAjax.mockReset().mockResolvedValue(undefined);
  updateDeviceAjax.mockReset().mockResolvedValue(undefined);
});

it.each([
  ['Garage', '5E90A3', true],
  ['Garage', '2B7C4D10', false],
  ['Garage', '2B7C4D101', true],
  ['Garage', '7A14C8F2033', true],
  ['', '5E90A3', false],
])('"%s" with the code %s can be added: %s', async (name, id, can) => {
  await enter(name, id);
  expect(!button().disabled).toBe(can);
});

it('without the groups of a hub that uses them nothing is added', async () => {
  groups = offline;
  await enter();
  expect(button().disabled).toBe(true);
  groups = [{ id: '8', groupName: 'Indoors' }];
  await click(page, 'app-load-failed ion-button');
  expect(button().disabled).toBe(false);
  await add();
  expect(linkDeviceAjax.mock.lastCall![0].body).toMatchObject({ deviceId: '5E90A3', deviceName: 'Garage', roomId: '1', groupId: '8' });
});

it('a hub without rooms needs one first', async () => {
  rooms = [];
  await enter();
  expect(page.textContent).toContain('There are no rooms added yet');
  expect(button().disabled).toBe(true);
});

it('what was typed stays when the device is not found; a device that joined counts as added, whatever the cloud says later', async () => {
  await enter();
  linkDeviceAjax.mockRejectedValueOnce(new HttpFailure('Refused', 408, { message: 'Device search timeout' }));
  await add();
  expect(told().questions).toEqual([expect.stringContaining('Device not found')]);
  expect(find(page, 'ion-input input')).toMatchObject({ value: 'Garage' });

  linkDeviceAjax.mockRejectedValueOnce(offline);
  await add();
  expect(closed).not.toHaveBeenCalled(); // the other "Garage" was there before
  linkDeviceAjax.mockImplementationOnce(async () => {
    names['new'] = 'Garage';
    throw new HttpFailure('Refused', 409, { message: 'Device was already linked' });
  });
  await add();
  expect(closed).toHaveBeenCalledWith(expect.objectContaining({ deviceName: 'Garage' }));
});

it('a device that joined though nobody heard of it gets what the form says by then', async () => {
  await enter();
  linkDeviceAjax.mockRejectedValueOnce(offline);
  await add();
  names['new'] = 'Garage';
  await type(page, 'ion-input', 'Shed');
  await add();
  expect(linkDeviceAjax).toHaveBeenCalledTimes(1);
  expect(updateDeviceAjax.mock.lastCall![0].body).toMatchObject({ deviceId: 'new', device: { deviceName: 'Shed', roomId: '1', groupId: '8' } });
  expect(closed).toHaveBeenCalledWith(expect.objectContaining({ deviceName: 'Shed' }));
});
