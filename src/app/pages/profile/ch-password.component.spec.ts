import { AuthService } from '#core/accounts/auth.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { FirebaseService } from '#core/records/firebase.service';
import { LogoutService } from '#core/signed-in/logout.service';
import { click, enterPage, inModal, told, type } from '#testing/page';
import { ChPasswordComponent } from './ch-password.component.ts';

const offline = Object.assign(new Error('Offline'), { code: 'auth/network-request-failed' });
const refused = Object.assign(new Error('Refused'), { code: 'auth/wrong-password' });

/** The backend's account, and what the next answers do. */
const backend = { password: 'old', isAnswerLost: false, isAway: false };
const firebaseAuth = vi.fn(async (_: string, password: string) => {
  if (backend.isAway) throw offline;
  if (password !== backend.password) throw refused;
  return { uid: 'anna' };
});
const changePassword = vi.fn(async (password: string) => {
  backend.password = password;
  if (backend.isAnswerLost || backend.isAway) throw offline;
});
const getUserFromDbByEmail_v2 = vi.fn();
const updateUserPwInAuthentications_v2 = vi.fn();
const forgetPhones = vi.fn();
const logout = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  Object.assign(backend, { password: 'old', isAnswerLost: false, isAway: false });
  getUserFromDbByEmail_v2.mockReset().mockResolvedValue({});
  updateUserPwInAuthentications_v2.mockReset().mockResolvedValue(undefined);
  forgetPhones.mockReset().mockResolvedValue(undefined);
});

async function enter(): Promise<HTMLElement> {
  const page = await enterPage(ChPasswordComponent, {
    inputs: { email: 'anna@example.com' },
    providers: [
      inModal(() => undefined),
      { provide: AuthService, useValue: { firebaseAuth, getUserFromDbByEmail_v2 } },
      { provide: EncryptionService, useValue: { encrypt: async (text: string) => `<${text}>` } },
      { provide: FirebaseService, useValue: { changePassword, forgetPhones, updateUserPwInAuthentications_v2 } },
      { provide: LogoutService, useValue: { logout } },
    ],
  });
  const [current, ...others] = page.querySelectorAll('app-password-field');
  await type(current!, 'ion-input', 'old');
  for (const field of others) await type(field, 'ion-input', 'Harbour2026');
  return page;
}

const save = (page: HTMLElement) => click(page, 'app-busy-button ion-button');

it('changes nothing while the record, which has to keep the password, cannot be read', async () => {
  getUserFromDbByEmail_v2.mockRejectedValue(Object.assign(new Error('Offline'), { code: 'unavailable' }));
  await save(await enter());
  expect(told().toasts).toEqual([expect.stringContaining('Failed to connect')]);
  expect([changePassword.mock.calls, logout.mock.calls]).toEqual([[], []]);
});

it('goes on after the change, though the record cannot be written', async () => {
  updateUserPwInAuthentications_v2.mockRejectedValue(new Error('unavailable'));
  await save(await enter());
  expect(updateUserPwInAuthentications_v2.mock.calls).toEqual([['anna', '<Harbour2026>']]);
  expect(logout.mock.calls).toEqual([[{ text: 'PW_CHANGED', duration: 4000, position: 'top' }]]);
});

it('silences the other phones as soon as the connection is back', async () => {
  forgetPhones.mockRejectedValueOnce(offline);
  await save(await enter());
  expect(forgetPhones.mock.calls).toEqual([['anna@example.com'], ['anna@example.com']]);
  expect(logout.mock.calls).toEqual([[expect.objectContaining({ text: 'PW_CHANGED' })]]);
});

it('says so when the other phones may go on getting alarms', async () => {
  const later = Date.now() + 60_000;
  forgetPhones.mockImplementation(async () => {
    vi.spyOn(Date, 'now').mockReturnValue(later);
    throw offline;
  });
  await save(await enter());
  expect(logout.mock.calls).toEqual([[expect.objectContaining({ text: 'PW_CHANGED_BUT_PHONES' })]]);
  vi.mocked(Date.now).mockRestore();
});

it('finds out that the password is changed when the answer is lost', async () => {
  backend.isAnswerLost = true;
  await save(await enter());
  expect(logout).toHaveBeenCalledTimes(1);
});

it('knows with the next try that the old password may be gone', async () => {
  const page = await enter();
  firebaseAuth.mockImplementationOnce(async () => {
    backend.isAway = true; // from now on
    return { uid: 'anna' };
  });
  await save(page);
  expect(told().toasts).toEqual([expect.stringContaining('Failed to connect')]);
  backend.isAway = false;
  await save(page);
  expect(logout).toHaveBeenCalledTimes(1);
  expect(backend.password).toBe('Harbour2026');
});
