import { HttpFailure } from '#platform/network/http';
import { SdkService } from '#sdk/sdk.service';
import { enterPage, find, inModal, settle, told, type } from '#testing/page';
import { AreaEditPage } from './area-edit.page.ts';

interface Settings {
  name: string;
  exit_delay: number;
  stay_exit_delay: number;
}

/** As the panel holds it. */
let house: Settings;
const changeAreaConfig = vi.fn<(request: { body: Settings }) => Promise<void>>();
const dismiss = vi.fn();

beforeEach(() => {
  house = { name: 'House', exit_delay: 45, stay_exit_delay: 10 };
  changeAreaConfig.mockReset().mockImplementation(async ({ body }) => void (house = body));
  dismiss.mockReset();
});

/** The form, as it was opened before somebody made the exit delay longer at the panel. */
async function open(): Promise<HTMLElement> {
  const sdk = { changeAreaConfig, getAreaByID: async () => ({ id: 0, state: 'disarmed', ...house }) };
  return enterPage(AreaEditPage, {
    providers: [{ provide: SdkService, useValue: sdk }, inModal(dismiss)],
    inputs: { area: { id: 0, name: 'House', state: 'disarmed', exitDelay: 30, stayExitDelay: 10 }, token: 'T', mac: 'M' },
  });
}

async function save(form: HTMLElement, name: string): Promise<void> {
  await type(form, 'ion-input[formControlName=areaName]', name);
  await type(form, 'ion-input[formControlName=personalCode]', '1234');
  find(form, 'form').dispatchEvent(new Event('submit'));
  await settle();
}

it('a new name leaves the delays as they are at the panel by now', async () => {
  await save(await open(), 'Ground floor');
  expect(house).toEqual({ name: 'Ground floor', exit_delay: 45, stay_exit_delay: 10 });
  expect([told().toasts, dismiss.mock.calls]).toEqual([['Configuration changed'], [['CHANGED']]]);
});

it('is saved when only the answer was lost, and not when nothing reached the panel', async () => {
  const lost = new HttpFailure('No connection', 0);
  const form = await open();
  changeAreaConfig.mockRejectedValueOnce(lost);
  await save(form, 'Ground floor');
  expect([told().toasts, dismiss.mock.calls]).toEqual([['Something went wrong. Please try again.'], []]);
  changeAreaConfig.mockImplementationOnce(async ({ body }) => {
    house = body;
    throw lost;
  });
  await save(form, 'Ground floor');
  expect(told().toasts.slice(1)).toEqual(['Configuration changed']);
});
