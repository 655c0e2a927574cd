import { enterPage, find, inModal, settle, told, type } from '#testing/page';
import { RenamePage, type Renamed } from './rename.page.ts';

const rename = vi.fn(async () => undefined);
const closed = vi.fn();
const zone: Renamed = {
  heading: 'EDIT_ZONE',
  label: 'ZONE_NAME',
  name: 'Window',
  needsCode: true,
  currentName: async () => 'Pantry window',
  rename,
  done: 'NAME_CHANGED',
};

async function fill(what: Renamed, name: string, code: string): Promise<HTMLElement> {
  const form = await enterPage(RenamePage, { providers: [inModal(closed)], inputs: { what } });
  await type(form, 'ion-input[formControlName=name]', name);
  await type(form, 'ion-input[formControlName=personalCode]', code);
  return form;
}
async function submit(form: HTMLElement): Promise<void> {
  find(form, 'form').dispatchEvent(new Event('submit'));
  await settle();
}

beforeEach(() => [rename, closed].forEach(call => call.mockClear()));

it.each([
  ['Kitchen window', 'Kitchen window'],
  ['Window', 'Pantry window'],
])('takes back no name that the zone has got meanwhile: %s', async (typed, sent) => {
  await submit(await fill(zone, typed, '1234'));
  expect(rename).toHaveBeenLastCalledWith(sent, '1234');
  expect(closed).toHaveBeenCalledWith(sent);
});

it('sends nothing with a code that the app knows to be wrong, and stays open', async () => {
  const form = await fill({ ...zone, isRightCode: async code => code === '0123' }, 'Kitchen', '123');
  await submit(form);
  expect(rename).not.toHaveBeenCalled();
  expect(closed).not.toHaveBeenCalled();
  expect(told().toasts).toEqual(['User code is wrong']);
  await type(form, 'ion-input[formControlName=personalCode]', '0123');
  await submit(form);
  expect(rename).toHaveBeenCalledWith('Kitchen', '0123');
});

it('closes when somebody has deleted it meanwhile', async () => {
  rename.mockRejectedValueOnce(Object.assign(new Error('No document to update'), { code: 'not-found' }));
  await submit(await fill({ ...zone, isThere: async () => false }, 'Kitchen', '1234'));
  expect(told().toasts).toEqual(['Somebody has deleted this meanwhile.']);
  expect(closed).toHaveBeenCalledWith('');
});
