import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http-request';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, find, inModal, settle, told, type } from '#testing/page';
import { RoomAddPage } from './room-add.page.ts';

type Call = (params: { body: Record<string, unknown> }) => Promise<unknown>;
const offline = new HttpFailure('No connection', 0);
const drawing = { big: 'data:,' };

/** As the hub's cloud has them. */
let rooms: { id: string; roomName: string; imageUrls: unknown }[];
let groups: Record<string, unknown>[];
const closed = vi.fn();
const sdk = {
  getHubInfo: vi.fn<Call>(),
  roomCreate: vi.fn<Call>(),
  roomUpdateInfo: vi.fn<Call>(),
  roomUpdateImage: vi.fn<Call>(),
  roomDeleteImage: vi.fn<Call>(),
  roomDelete: vi.fn<Call>(),
  groupUpdateInfo: vi.fn<Call>(),
};
const create: Call = async ({ body }) => {
  const room = { id: `new${rooms.length}`, roomName: String(body['roomName']), imageUrls: null };
  rooms.push(room);
  return room;
};

beforeEach(() => {
  rooms = [{ id: '1', roomName: 'Hall', imageUrls: drawing }];
  groups = [{ id: '8', groupName: 'Indoors', bulkArmInvolved: true, bulkDisarmInvolved: true }];
  closed.mockReset();
  for (const call of Object.values(sdk)) call.mockReset().mockResolvedValue(undefined);
  sdk.getHubInfo.mockImplementation(async ({ body }) => structuredClone(body['more'] === 'groups' ? groups : rooms));
  sdk.roomCreate.mockImplementation(create);
});

async function open(inputs: Record<string, unknown> = {}): Promise<HTMLElement> {
  const page = await enterPage(RoomAddPage, { inputs, providers: [{ provide: SdkService, useValue: sdk }, inModal(closed)] });
  await TestBed.inject(Store).write({ macAndName: 'Flat-ajax-00F1', ajaxToken: 'token', ajaxUID: 'anna' });
  return page;
}

const save = (page: HTMLElement) => click(page, 'app-busy-button[type=submit] ion-button');
const bodiesOf = (call: { mock: { calls: [{ body: object }][] } }) => call.mock.calls.map(([{ body }]) => body);

/** The browser of these tests can't draw: the journeys look at real pictures. */
async function choose(page: HTMLElement): Promise<void> {
  vi.stubGlobal('createImageBitmap', async () => ({ close: () => undefined }));
  Object.assign(URL, { createObjectURL: () => 'blob:photo', revokeObjectURL: () => undefined });
  const chooser = find(page, 'input[type=file]');
  Object.defineProperty(chooser, 'files', { value: [new File(['photo'], 'photo.jpg', { type: 'image/jpeg' })] });
  chooser.dispatchEvent(new Event('change'));
  await settle();
}

it.each([
  ['the picture fails', () => sdk.roomUpdateImage.mockRejectedValueOnce(offline)],
  [
    'the answer to the creation is lost, and the list can’t be read at first',
    () =>
      sdk.roomCreate.mockImplementationOnce(async params => {
        await create(params);
        sdk.getHubInfo.mockRejectedValueOnce(offline);
        throw offline;
      }),
  ],
  ['the answer is empty', () => sdk.roomCreate.mockImplementationOnce(async params => void (await create(params)))],
])('makes a room only once when %s', async (_, fail) => {
  rooms.push({ id: '2', roomName: 'Attic', imageUrls: null });
  const page = await open();
  await type(page, 'ion-input', 'Attic');
  await choose(page);
  fail();
  await save(page);
  if (!closed.mock.calls.length) await save(page);
  expect(closed.mock.calls).toEqual([[{ id: 'new2', name: 'Attic' }]]);
  expect(rooms).toHaveLength(3);
  expect(bodiesOf(sdk.roomUpdateImage).at(-1)).toMatchObject({ roomId: 'new2', image: expect.any(Blob) });
});

it.each([false, true])('deletes a picture only with "Save", and not when another one takes its place: %s', async hasNext => {
  const page = await open({ roomOrGroup: rooms[0] });
  await click(page, 'button', 'Remove photo');
  expect(sdk.roomDeleteImage).not.toHaveBeenCalled();
  if (hasNext) await choose(page);
  await save(page);
  expect([sdk.roomDeleteImage, sdk.roomUpdateImage].map(({ mock }) => mock.calls.length)).toEqual(hasNext ? [0, 1] : [1, 0]);
});

it('leaves what another phone has set in a group meanwhile', async () => {
  const page = await open({ roomOrGroup: groups[0], isGroup: true });
  groups[0]!['bulkArmInvolved'] = false;
  await type(page, 'ion-input', 'Inside');
  await save(page);
  expect(bodiesOf(sdk.groupUpdateInfo)).toMatchObject([{ groupName: 'Inside', additionalBodyData: { bulkArmInvolved: false, bulkDisarmInvolved: true } }]);
});

it('stays open when a room can’t be deleted, and closes when only the answer was lost', async () => {
  const page = await open({ roomOrGroup: rooms[0] });
  sdk.roomDelete.mockRejectedValueOnce(new HttpFailure('Refused', 409, { message: "Can't delete room that contains any device" }));
  await click(page, 'ion-button', 'Delete room');
  expect(told().toasts).toEqual(['Can not delete room that contains any device.']);
  expect(closed).not.toHaveBeenCalled();
  sdk.roomDelete.mockImplementationOnce(async () => {
    rooms = [];
    throw offline;
  });
  await click(page, 'ion-button', 'Delete room');
  expect(closed).toHaveBeenCalledWith({ id: '1', name: 'Hall' });
});
