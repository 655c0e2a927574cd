import { changeSimulatedPhone, simulatedPhone } from '#platform/phone/simulated-phone';
import { FirebaseService } from '#core/records/firebase.service';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, inModal, told } from '#testing/page';
import { PictureViewPage } from './picture-view.page.ts';

const calls = { dismiss: vi.fn(), deletePicture: vi.fn(), deleteDahuaSnapshot: vi.fn() };
const picture = { id: 8, url: 'https://files.example.com/a/8.png?alt=media', type: 0, zone_name: 'Hall', created: '2026-03-14T10:15:00Z' };

const open = (inputs: object) =>
  enterPage(PictureViewPage, {
    inputs: { pictures: [picture], ...inputs },
    providers: [inModal(calls.dismiss), ...[SdkService, FirebaseService].map(provide => ({ provide, useValue: calls }))],
  });
const [DELETE, SAVE] = ['ion-icon[name=trash-outline]', 'ion-icon[name=download-outline]'];

beforeEach(() => {
  for (const call of Object.values(calls)) call.mockReset();
});

it.each([
  ['a Crow picture', { token: 't', mac: 'aabb' }, { deletePicture: [{ token: 't', control_panel_mac: 'aabb', output_id: 8 }], deleteDahuaSnapshot: [] }],
  ['a snapshot', { token: null }, { deletePicture: [], deleteDahuaSnapshot: [picture] }],
])('deletes %s where it lies, after a question', async (_, inputs, expected) => {
  const page = await open(inputs);
  told().answers.push(false, true, true);
  await click(page, DELETE);
  expect(calls.deletePicture.mock.calls.concat(calls.deleteDahuaSnapshot.mock.calls)).toEqual([]);
  const call = inputs.token ? calls.deletePicture : calls.deleteDahuaSnapshot;
  call.mockRejectedValueOnce(new Error('offline'));
  await click(page, DELETE);
  expect(calls.dismiss).not.toHaveBeenCalled();
  call.mockClear();
  await click(page, DELETE);
  expect(calls.dismiss.mock.calls).toEqual([['CHANGED']]);
  expect({ deletePicture: calls.deletePicture.mock.calls.flat(), deleteDahuaSnapshot: calls.deleteDahuaSnapshot.mock.calls.flat() }).toEqual(expected);
});

it.each([
  ['keeps pictures of alarms', { pictures: [{ ...picture, type: undefined }] }, [null, expect.anything()]],
  ['changes nothing when it only shows', { onlyView: true }, [null, null]],
])('%s', async (_, inputs, expected) => {
  const page = await open(inputs);
  expect([page.querySelector(DELETE), page.querySelector(SAVE)]).toEqual(expected);
});

it.each([
  [[], [{ name: '8.png?alt=media', album: '' }], 'Image saved to album: '],
  [null, null, 'Something went wrong. Please try again.'],
])('saves into the album of the phone, if the user allows it', async (before, after, toast) => {
  changeSimulatedPhone({ native: 'android', pictures: before });
  await click(await open({}), SAVE);
  expect(simulatedPhone().pictures).toEqual(after);
  expect(told().toasts).toEqual([toast]);
});
