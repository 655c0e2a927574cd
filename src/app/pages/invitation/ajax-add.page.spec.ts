import { HttpFailure } from '#platform/network/http';
import { Scanner } from '#platform/phone/scanner';
import { AuthService } from '#core/accounts/auth.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { emptyAccount } from '#core/records/records';
import { Navigation } from '#core/screen/navigation';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, find, inModal, settle, told, type } from '#testing/page';
import { AjaxAddPage } from './ajax-add.page.ts';

const ANNA = { ...emptyAccount(), uid: 'anna', email: 'anna@example.com', ajaxPassword: 'digest-of-anna' };
const KARI = { ...emptyAccount(), uid: 'kari', email: 'kari@example.com' };
const panel = { id: 'flat', serialNumber: '00F1A701', contractState: 'Accepted', cUserEmail: ANNA.email };
const missing = new HttpFailure('Refused with 404', 404, { message: 'Validation error', errors: '{\\"objectType\\":\\"HUB\\",\\"reason\\":\\"not_found\\"}' });

const sdk = { getHubInfo: vi.fn(), authAjax: vi.fn(), bindUserToHub: vi.fn(), createHub: vi.fn() };
const findAccount = vi.fn();
const dismiss = vi.fn();
const scan = vi.fn();

beforeEach(() => {
  for (const mock of [...Object.values(sdk), findAccount, dismiss, scan]) mock.mockReset().mockResolvedValue(undefined);
  findAccount.mockResolvedValue(ANNA);
  sdk.authAjax.mockResolvedValue({ sessionToken: 'token-of-anna', refreshToken: 'refresh-of-anna', userId: 'A' });
});

const enter = (user = KARI) =>
  enterPage(AjaxAddPage, {
    providers: [
      { provide: AuthService, useValue: { getUserFromDbByEmail_v2: findAccount } },
      { provide: EncryptionService, useValue: { sha256hash: async (text: string) => `digest of ${text}` } }, // the real one takes its time
      inModal(dismiss),
      { provide: Navigation, useValue: { toRoot: async () => true } },
      { provide: Scanner, useValue: { scan } },
      { provide: SdkService, useValue: sdk },
    ],
    inputs: { panel, token: 'T', uid: 'K', user },
  });

async function submit(page: HTMLElement): Promise<void> {
  find(page, 'form').dispatchEvent(new Event('submit'));
  await settle();
}

it('asks only for the name of a hub that the user has already', async () => {
  sdk.getHubInfo.mockResolvedValue({ id: '00f1a701' });
  const page = await enter();
  expect(page.textContent).toContain('Please enter hub name.');
  await type(page, 'ion-input[formControlName=name]', 'Flat');
  await submit(page);
  expect(dismiss.mock.calls).toEqual([['Flat']]);
});

it('lets a guest in through the owner, whose secrets are neither kept nor logged', async () => {
  sdk.getHubInfo.mockRejectedValueOnce(missing).mockResolvedValueOnce(['Kari@example.com']);
  sdk.bindUserToHub.mockResolvedValue({ result: 'USER_BOUND' });
  const page = await enter();
  expect(page.textContent).toContain('Please enter hub name.');
  const owner = { token: 'token-of-anna', body: expect.objectContaining({ userId: 'A', hubId: '00F1A701' }) };
  expect(sdk.getHubInfo.mock.calls[1]).toEqual([owner]);
  expect(sdk.bindUserToHub.mock.calls).toEqual([[{ ...owner, body: { userId: 'A', hubId: '00F1A701', login: KARI.email, hubBindingRole: 'USER' } }]]);
  expect(JSON.stringify([told().log, { ...localStorage }])).not.toContain('of-anna');
});

it('sends the owner to the hub’s cloud who has a new password there, and never tries the old one again', async () => {
  sdk.getHubInfo.mockRejectedValue(missing);
  sdk.authAjax.mockRejectedValue(new HttpFailure('', 401, 'Wrong login or password'));
  const page = await enter();
  for (const _ of ['first', 'again']) {
    expect(page.textContent).toContain("The hub's owner must sign in to the hub in this app first.");
    await click(page, 'app-load-failed ion-button');
  }
  expect(sdk.authAjax).toHaveBeenCalledTimes(1);
  findAccount.mockResolvedValue({ ...ANNA, ajaxPassword: 'new-digest-of-anna' });
  sdk.authAjax.mockResolvedValue({ sessionToken: 'token-of-anna', refreshToken: 'refresh-of-anna', userId: 'A' });
  sdk.getHubInfo.mockRejectedValueOnce(missing).mockResolvedValueOnce([KARI.email]);
  sdk.bindUserToHub.mockResolvedValue({ result: 'USER_BOUND' });
  await click(page, 'app-load-failed ion-button');
  expect(page.textContent).toContain('Please enter hub name.');
});

it.each([
  ['is not expected by the hub', () => sdk.getHubInfo.mockResolvedValue([]), ['User does not belong to 00F1A701']],
  ['was invited by somebody without an account', () => findAccount.mockResolvedValue(undefined), []],
])('a guest who %s stays outside, and can try again', async (_, prepare, toasts) => {
  sdk.getHubInfo.mockRejectedValueOnce(missing);
  prepare();
  const page = await enter();
  expect([page.querySelector('form'), told().toasts]).toEqual([null, toasts]);
  expect(sdk.bindUserToHub).not.toHaveBeenCalled();
  sdk.getHubInfo.mockResolvedValue({ id: '00F1A701' });
  await click(page, 'app-load-failed ion-button');
  expect(page.textContent).toContain('Please enter hub name.');
});

it('the owner registers the hub with its key, typed or scanned', async () => {
  sdk.getHubInfo.mockRejectedValue(missing);
  const page = await enter(ANNA);
  expect(sdk.authAjax).not.toHaveBeenCalled();
  await type(page, 'ion-input[formControlName=name]', 'Flat');
  await type(page, 'ion-input[formControlName=key]', '11111-11111-11111-11111');
  await submit(page);
  expect(told().toasts).toEqual(['Registration key is wrong']);
  expect(sdk.createHub).not.toHaveBeenCalled();

  scan.mockResolvedValue('00f1a-70186-42097-53180');
  await click(page, 'ion-button', 'Scan QR code');
  sdk.createHub.mockRejectedValueOnce(new HttpFailure('Refused with 409', 409, 'master_key_in_use'));
  await submit(page);
  expect(dismiss).not.toHaveBeenCalled();
  await submit(page);
  expect(sdk.createHub.mock.calls[1]).toEqual([{ token: 'T', body: { hubQrCode: '00f1a701864209753180', userId: 'K', hubName: 'Flat' } }]);
  expect(dismiss.mock.calls).toEqual([['Flat']]);
});

it('has registered the hub when only the answer was lost', async () => {
  sdk.getHubInfo.mockRejectedValueOnce(missing).mockResolvedValue({ id: '00F1A701' });
  sdk.createHub.mockRejectedValue(new HttpFailure('No connection', 0));
  const page = await enter(ANNA);
  await type(page, 'ion-input[formControlName=name]', 'Flat');
  await type(page, 'ion-input[formControlName=key]', '00F1A-70186-42097-53180');
  await submit(page);
  expect([told().toasts, dismiss.mock.calls]).toEqual([[], [['Flat']]]);
});

it('closes when the session at the hub’s cloud is over', async () => {
  sdk.getHubInfo.mockRejectedValue(new HttpFailure('Refused with 401', 401, 'User is not authorized'));
  await enter();
  await vi.waitFor(() => expect(dismiss.mock.calls).toEqual([[]]), { timeout: 10_000 });
  expect(told().toasts).toEqual(['Session expired']);
});
