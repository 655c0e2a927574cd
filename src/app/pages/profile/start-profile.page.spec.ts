import { ActivatedRoute, convertToParamMap } from '@angular/router';
import { HttpFailure } from '#platform/network/http-request';
import { AccountService } from '#core/accounts/account.service';
import { AuthService } from '#core/accounts/auth.service';
import { FirebaseService } from '#core/records/firebase.service';
import { emptyAccount, type AccountRecord } from '#core/records/records';
import { Navigation } from '#core/screen/navigation';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { click, enterPage, find, settle, told, type } from '#testing/page';
import { StartProfilePage } from './start-profile.page.ts';
import { VendorProfile } from './vendor-profile.ts';

const anna: AccountRecord = { ...emptyAccount(), uid: 'anna', email: 'anna@example.com', firstname: 'Anna', lastname: 'Berg' };
const account = { current: async () => anna, change: vi.fn(async (fields: object) => ({ ...anna, ...fields })) };
const auth = { getUserFromDbByEmail_v2: vi.fn(async () => anna), signInProvider: vi.fn(async () => 'password') };
const vendors = { showsPhone: async () => true, readPhone: vi.fn(), changePhone: vi.fn(), tellName: vi.fn(async () => undefined) };
const openAjaxAuth = vi.fn();
const toRoot = vi.fn(async () => true);

const enter = (fromRoute?: string) =>
  enterPage(StartProfilePage, {
    providers: [
      { provide: AccountService, useValue: account },
      { provide: AuthService, useValue: auth },
      { provide: FirebaseService, useValue: { getPhotos: async () => [] } },
      { provide: Navigation, useValue: { toRoot } },
      { provide: VendorModals, useValue: { openAjaxAuth } },
      { provide: VendorProfile, useValue: vendors },
      { provide: ActivatedRoute, useValue: { snapshot: { queryParamMap: convertToParamMap(fromRoute ? { fromRoute } : {}) } } },
    ],
  });

const submit = async (page: HTMLElement) => {
  find(page, 'form').dispatchEvent(new Event('submit'));
  await settle();
};

beforeEach(() => {
  vi.clearAllMocks();
  vendors.readPhone.mockReset().mockResolvedValue('+4740000001');
});

it.each([
  ['/main/Lake-house%20(old)%2050%25%20%232%7CB-crow-1/options', '/main/Lake-house%20(old)%2050%25%20%232%7CB-crow-1/options'],
  ['start-panel', 'start-panel'],
  ['/login', '/start-panel'],
  ['https://elsewhere.example.com/main/x', '/start-panel'],
  [undefined, '/start-panel'],
])('goes back to pages of this app only: %s', async (fromRoute, target) => {
  const page = await enter(fromRoute);
  await click(page, 'ion-buttons ion-button');
  expect(toRoot.mock.calls).toEqual([[target]]);
});

it.each([
  ['PASSWORD', 'google.com', true], // linked since then
  ['GOOGLE', 'google.com', false],
  [null, 'password', true],
])('offers a new password to people who came in with one: %s, %s', async (method, provider, isOffered) => {
  localStorage.setItem('app.loginMethod', JSON.stringify(method));
  auth.signInProvider.mockReset().mockResolvedValue(provider);
  const page = await enter();
  localStorage.removeItem('app.loginMethod');
  expect(page.textContent.includes('Change password')).toBe(isOffered);
});

it('writes only what was typed, so that what another phone changed meanwhile stays', async () => {
  auth.getUserFromDbByEmail_v2.mockResolvedValueOnce({ ...anna, firstname: 'Anne' });
  const page = await enter();
  await type(page, '[formControlName=last_name]', '');
  await submit(page);
  expect(account.change.mock.calls[0]![0]).toEqual({ lastname: '' });
  expect(told().toasts).toEqual(['Profile updated']);
});

it('asks before the way back loses what was typed while the rest was being saved', async () => {
  const page = await enter();
  await type(page, '[formControlName=first_name]', 'Anne');
  account.change.mockImplementationOnce(async fields => {
    void type(page, '[formControlName=last_name]', 'Berge');
    return { ...anna, ...fields };
  });
  await submit(page);
  told().answers.push(false);
  await click(page, 'ion-buttons ion-button');
  expect([told().questions.length, toRoot.mock.calls]).toEqual([1, []]);
});

it('takes no phone number while the present one is unknown, and asks for the password that the hubs want', async () => {
  vendors.readPhone.mockRejectedValueOnce(new HttpFailure('Over', 401)).mockRejectedValueOnce(new HttpFailure('No connection', 0));
  openAjaxAuth.mockResolvedValue({ updatedUser: anna });
  const page = await enter();
  expect(page.querySelector('[formControlName=phone]')).toBeNull();
  await submit(page);
  expect(told().toasts).toEqual(['Profile updated']);
  await click(page, 'app-load-failed ion-button', 'Sign in');
  expect(openAjaxAuth).toHaveBeenCalledTimes(1);
  await click(page, 'app-load-failed ion-button', 'Retry');
  expect(openAjaxAuth).toHaveBeenCalledTimes(1);
  expect(find(page, '[formControlName=phone] input')).toHaveProperty('value', '+4740000001');
});

it.each([
  ['+4740000077', ['New phone number confirmed successfully']],
  ['+4740000001', []],
])('tells what became of a new phone number when people gave up after a lost answer: %s', async (known, toasts) => {
  const page = await enter();
  await type(page, '[formControlName=phone]', '+4740000077');
  vendors.changePhone.mockResolvedValueOnce(false);
  vendors.readPhone.mockResolvedValue(known);
  await submit(page);
  expect(told().toasts).toEqual(toasts);
});
