import { TestBed } from '@angular/core/testing';
import { AuthService, type LoginData } from '#core/accounts/auth.service';
import { frame, told } from '#testing/page';
import { ProviderLogin } from './provider-login.ts';

const user = { uid: 'kari', email: 'kari@example.com', displayName: null, providerData: [] };
const auth = { signInWithGoogle: vi.fn(), signInWithApple: vi.fn(), checkLoginData: vi.fn(), onGoogleLoginSuccess: vi.fn(), onAppleLoginSuccess: vi.fn() };
let login: ProviderLogin;

beforeEach(() => {
  for (const method of Object.values(auth)) method.mockReset();
  auth.signInWithGoogle.mockResolvedValue({ idToken: 'id', email: 'Kari@example.com' });
  auth.onGoogleLoginSuccess.mockResolvedValue(user);
  auth.onAppleLoginSuccess.mockResolvedValue(user);
  TestBed.configureTestingModule({ providers: [...frame(), { provide: AuthService, useValue: auth }] });
  login = TestBed.inject(ProviderLogin);
});

it.each<[string, LoginData, refusal: string[]]>([
  ['nobody knows', {}, []],
  ['signs in with Google already', { data: { provider: ['password', 'google.com'] } }, []],
  ['has a backend user only', { data: { provider: [] } }, []],
  [
    'has a password only',
    { data: { provider: ['password'] } },
    ['ERROR\nAccount already exists\nkari@example.com is already registered with a different provider.'],
  ],
  [
    'works in the back office',
    { data: { provider: [], isEmployee: true } },
    [expect.stringContaining('kari@example.com is already registered in the Backoffice.')],
  ],
])('asks the backend for a Google sign-in only when it is harmless: an address that %s', async (_, data, refusal) => {
  auth.checkLoginData.mockResolvedValue(data);
  const signIn = await login.signInWithGoogle_v2();
  expect(auth.checkLoginData.mock.calls).toEqual([['kari@example.com']]);
  expect(told().questions).toEqual(refusal);
  expect(auth.onGoogleLoginSuccess).toHaveBeenCalledTimes(refusal.length ? 0 : 1);
  expect(!!signIn).toBe(!refusal.length);
});

it('signs nobody in when it cannot be told whether that is harmless', async () => {
  auth.checkLoginData.mockRejectedValue(new Error('No connection'));
  expect(await login.signInWithGoogle_v2()).toBeUndefined();
  expect(auth.onGoogleLoginSuccess).not.toHaveBeenCalled();
  expect(told().toasts).toEqual(['Something went wrong']);
});

it('says that no account could be chosen, but nothing when the choice was closed', async () => {
  auth.signInWithGoogle.mockResolvedValueOnce(undefined);
  expect(await login.signInWithGoogle_v2()).toBeUndefined();
  expect(told().toasts).toEqual([]);
  auth.signInWithGoogle.mockRejectedValueOnce(new Error('The browser blocked the window'));
  expect(await login.signInWithGoogle_v2()).toBeUndefined();
  expect(told().toasts).toEqual(['Something went wrong']);
});

it('knows an Apple ID again by what it told the first time, but takes nobody for another', async () => {
  auth.checkLoginData.mockResolvedValue({});
  const fullName = { givenName: 'Kari', middleName: 'Eva', familyName: 'Lund' };
  const replies = [
    { idToken: '1', sub: 'k', email: 'kari@example.com', fullName },
    { idToken: '2', sub: 'k', email: 'kari@example.com' },
    { idToken: '3', sub: 'k' },
    { idToken: '4', sub: 'j', email: 'jonas@example.com' },
  ];
  const names = [];
  for (const reply of replies) {
    auth.signInWithApple.mockResolvedValue(reply);
    names.push((await login.signInWithApple_v2())?.name);
  }
  const kari = { firstname: 'Kari', lastname: 'EvaLund' };
  expect(names).toEqual([kari, kari, kari, { firstname: '', lastname: '' }]);
  expect(told().questions).toHaveLength(1); // asked once not to hide the address

  auth.signInWithApple.mockResolvedValue({ idToken: '5', sub: 'k' }); // the phone knows only Jonas by now
  expect(await login.signInWithApple_v2()).toBeUndefined();
  expect(told().toasts[0]).toContain('remove this app from the apps that use your Apple ID');
});
