import { enterPage, find, inModal, settle, type } from '#testing/page';
import { ZoneEditPage, type Edited } from './zone-edit.page.ts';

const rename = vi.fn(async () => undefined);
const zone: Edited = {
  panel: { type: 'crow', key: 'Home-crow-1', id: '1', name: 'Home', crow: { token: 'token', control_panel_mac: '1' } },
  name: 'Window',
  picture: '',
  currentName: async () => 'Pantry window',
  rename,
};

it.each([
  ['Kitchen window', 'Kitchen window'],
  ['Window', 'Pantry window'],
])('takes back no name that the zone has got meanwhile: %s', async (typed, sent) => {
  const form = await enterPage(ZoneEditPage, { providers: [inModal(() => undefined)], inputs: { zone } });
  await type(form, 'ion-input[formControlName=zoneName]', typed);
  await type(form, 'ion-input[formControlName=personalCode]', '1234');
  find(form, 'form').dispatchEvent(new Event('submit'));
  await settle();
  expect(rename).toHaveBeenLastCalledWith(sent, '1234');
});
