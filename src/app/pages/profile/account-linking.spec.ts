import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import { AuthService } from '#core/accounts/auth.service';
import { LoginProvider, emptyAccount } from '#core/records/records';
import { frame, signedIn, told } from '#testing/page';
import { AccountLinking } from './account-linking.ts';

const anna = { ...emptyAccount(), uid: 'anna', email: 'anna@example.com', provider: ['password'] };
const auth = {
  signInWithGoogle: vi.fn(),
  signInWithApple: vi.fn(),
  linkEmailByProviderToAccount: vi.fn(),
  getAssignedProviders: vi.fn(),
  updateUserInDb_v2: vi.fn(async (_: string, fields: object) => ({ ...anna, ...fields })),
};

beforeEach(async () => {
  vi.clearAllMocks();
  auth.linkEmailByProviderToAccount.mockResolvedValue({});
  TestBed.configureTestingModule({ providers: [...frame(), { provide: AuthService, useValue: auth }] });
  await signedIn(anna);
});

it.each<[string, reply: object, stored: { sub?: string; email: string } | null, isLinked: boolean]>([
  ['the address in its token', { sub: 'a', email: 'anna@example.com' }, { sub: 'a', email: 'kari@example.com' }, true],
  ['what it told the first time', { sub: 'a' }, { sub: 'a', email: 'anna@example.com' }, true],
  ['nothing that another Apple ID told', { sub: 'k' }, { sub: 'a', email: 'anna@example.com' }, false],
  ['nothing of which nobody knows who told it', { sub: 'k' }, { email: 'anna@example.com' }, false],
])('knows an Apple ID by %s', async (_, reply, stored, isLinked) => {
  await TestBed.inject(Store).set('appleAuthData', stored);
  auth.signInWithApple.mockResolvedValue({ idToken: 'id', ...reply });
  auth.getAssignedProviders.mockResolvedValue(['password', 'apple.com']);
  await TestBed.inject(AccountLinking).link(LoginProvider.APPLE, anna);
  expect(auth.linkEmailByProviderToAccount).toHaveBeenCalledTimes(isLinked ? 1 : 0);
  expect(told().toasts).toEqual([isLinked ? 'Account linked successfully.' : 'Error']);
});

it('has linked the account when only the answer was lost', async () => {
  auth.signInWithGoogle.mockResolvedValue({ idToken: 'id', email: 'anna@example.com' });
  auth.getAssignedProviders.mockResolvedValue(['google.com', 'password']);
  for (const code of ['auth/network-request-failed', 'auth/provider-already-linked'])
    auth.linkEmailByProviderToAccount.mockRejectedValueOnce(Object.assign(new Error('Firebase'), { code }));
  await TestBed.inject(AccountLinking).link(LoginProvider.GOOGLE, anna);
  expect(told().toasts).toEqual(['Account linked successfully.']);
});

it('takes it as done when an earlier try has linked the account, and only then', async () => {
  auth.signInWithGoogle.mockResolvedValue({ idToken: 'id', email: 'anna@example.com' });
  auth.getAssignedProviders.mockResolvedValue(['google.com', 'password']);
  for (const code of ['auth/provider-already-linked', 'auth/credential-already-in-use']) {
    auth.linkEmailByProviderToAccount.mockRejectedValueOnce(Object.assign(new Error('Firebase'), { code }));
    await TestBed.inject(AccountLinking).link(LoginProvider.GOOGLE, anna);
  }
  expect(auth.updateUserInDb_v2.mock.calls).toEqual([['anna', { provider: ['google.com', 'password'] }]]);
  expect(told().toasts).toEqual(['Account linked successfully.', 'Error']);
});
