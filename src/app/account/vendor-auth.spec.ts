import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { AccountService } from '#core/accounts/account.service';
import { EncryptionService } from '#core/accounts/encryption.service';
import { TycoFunctions } from '#core/homes/tyco-functions';
import { emptyAccount, type AccountRecord } from '#core/records/records';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, find, inModal, settle, told, type } from '#testing/page';
import { AjaxAuthComponent } from './ajax-auth.component.ts';
import { CrowAuthComponent } from './crow-auth.component.ts';
import { TycoAuthComponent } from './tyco-auth.component.ts';

const refused = (status: number, error: unknown) => new HttpFailure(`Refused with ${status}`, status, error);
const ask = () => vi.fn<(params: { body: Record<string, unknown> }) => Promise<unknown>>(async () => ({}));

const sdk = {
  authTyco: ask(),
  registInteractiveUser: ask(),
  resetPwTyco: ask(),
  resetPwCompleteTyco: ask(),
  authCrow: ask(),
  regist: ask(),
  getAccountByEmailOrPhone: ask(),
  createUserAjax: ask(),
  changeUserPhone: ask(),
  contactInfoConfirmAjax: ask(),
  authAjax: ask(),
  resetPasswordAjax: ask(),
  resetPasswordConfirmAjax: ask(),
};
const dismiss = vi.fn();
const getInteractiveUser = vi.fn();
const change = vi.fn();
let user: AccountRecord;

const open = (component: Parameters<typeof enterPage>[0], inputs = {}) =>
  enterPage(component, {
    inputs: { user, ...inputs },
    providers: [
      { provide: SdkService, useValue: sdk },
      inModal(dismiss),
      { provide: TycoFunctions, useValue: { getInteractiveUser } },
      { provide: AccountService, useValue: { change } },
      { provide: EncryptionService, useValue: { encrypt: async (text: string) => `<${text}>`, sha256hash: async (text: string) => `#${text}` } },
    ],
  });
const submit = async (view: HTMLElement) => {
  find(view, 'form').dispatchEvent(new Event('submit'));
  await settle();
};
const fill = async (view: HTMLElement, ...values: string[]) => {
  const fields = [...view.querySelectorAll('ion-input')];
  for (const [index, value] of values.entries()) await type(fields[index]!, 'input', value);
};

beforeEach(() => {
  user = { ...emptyAccount(), uid: 'anna', email: 'anna@example.com', firstname: 'Anna', lastname: 'Berg', crowPassword: '<old>' };
  for (const mock of [...Object.values(sdk), dismiss]) mock.mockReset().mockResolvedValue({});
  change.mockReset().mockImplementation(async fields => ({ ...user, ...fields }));
  getInteractiveUser.mockReset().mockResolvedValue({ pru_email: user.email, pru_status: 'verified' });
});

describe('PowerManage', () => {
  const server = { sU: 'pm9.example.com', sV: 9 };

  it.each([
    ['no account', undefined, 'account not found. Would you like to regist with anna@example.com ?'],
    ['a verified one', 'verified', 'Forgot password?'],
    ['a suspended one', 'suspended', 'account is suspended! Contact your installer'],
    ['one without a password', 'registered', 'Please, set your password.'],
  ])('shows for %s what to do', async (_, pru_status, text) => {
    getInteractiveUser.mockResolvedValue(pru_status && { pru_email: user.email, pru_status });
    expect((await open(TycoAuthComponent, server)).textContent.replaceAll('\u00a0', ' ').replace(/\s+/g, ' ')).toContain(text);
    expect(sdk.registInteractiveUser).toHaveBeenCalledTimes(pru_status === 'registered' ? 1 : 0);
  });

  it('does not take an account that was there before for a mail that went out', async () => {
    getInteractiveUser.mockResolvedValue({ pru_email: user.email, pru_status: 'registered' });
    sdk.registInteractiveUser.mockRejectedValue(refused(503, {}));
    expect((await open(TycoAuthComponent, server)).textContent).not.toContain('Please, set your password.');
  });

  it('speaks of a code for a new password only when it was sent', async () => {
    sdk.resetPwTyco.mockRejectedValueOnce(refused(420, { error: 'UserTemporaryBlocked' }));
    const view = await open(TycoAuthComponent, server);
    await click(view, 'ion-button', 'Forgot password');
    expect(told().toasts).toEqual(['Login temporary blocked. Try again later.']);
    expect(view.textContent).not.toContain('Access code');
    await click(view, 'ion-button', 'Forgot password');
    expect(view.textContent).toContain('Access code');
  });

  it('offers a retry when the account cannot be looked up', async () => {
    getInteractiveUser.mockRejectedValueOnce(refused(503, {}));
    const view = await open(TycoAuthComponent, server);
    expect(view.textContent).not.toContain('not found');
    await click(view, 'app-load-failed ion-button');
    expect(view.textContent).toContain('Forgot password?');
  });

  it.each([
    ['WrongCombination', 'Invalid Tyco/Visonic password!'],
    ['wrong_combination', 'Invalid Tyco/Visonic password!'],
    ['UserIsSuspended', 'User is suspended!'],
    ['UserTemporaryBlocked', 'Login temporary blocked. Try again later.'],
    ['Maintenance', 'Something went wrong'],
  ])('says to %s: %s', async (word, text) => {
    sdk.authTyco.mockRejectedValue(refused(420, { error: word, extras: [] }));
    const view = await open(TycoAuthComponent, server);
    await fill(view, 'secret');
    await submit(view);
    expect(told().toasts).toEqual([text]);
    expect([change.mock.calls, dismiss.mock.calls]).toEqual([[], []]);
  });

  it('keeps the accepted password first, then the token, and answers with both', async () => {
    sdk.authTyco.mockResolvedValue({ user_token: 'token' });
    const view = await open(TycoAuthComponent, server);
    const tokens = () => TestBed.inject(Store).get('userTokens');
    change.mockRejectedValueOnce(new Error('offline'));
    await fill(view, 'secret');
    await submit(view);
    expect([await tokens(), user.tycoPassword, dismiss.mock.calls]).toEqual([null, '', []]);
    await submit(view);
    expect(await tokens()).toEqual({ 'pm9.example.com': 'token' });
    expect(dismiss).toHaveBeenCalledExactlyOnceWith({ updatedUser: user, uToken: 'token' });
    expect(user.tycoPassword).toBe('<secret>');
  });

  const bad = (...extras: [key: string, value: string][]) => ({ error: 'BadRequestParams', extras: extras.map(([key, value]) => ({ key, value })) });
  it.each([
    [bad(['reset_password_code', 'incorrect'], ['new_password', 'minLength:8']), 'The password must be at least 8 characters'],
    [bad(['reset_password_code', 'incorrect']), 'Incorrect access code'],
    [bad(['new_password', 'tooSimple']), 'The password must be at least 8 characters'],
    [{ error: 'Maintenance' }, 'Something went wrong'],
  ])('tells what is wrong with a new password: %j', async (error, text) => {
    sdk.resetPwCompleteTyco.mockRejectedValue(refused(400, error));
    const view = await open(TycoAuthComponent, server);
    await click(view, 'ion-button', 'Forgot password');
    await fill(view, '123456', 'secret', 'secret');
    await submit(view);
    expect(told().toasts).toEqual([expect.stringContaining(text)]);
    expect(change).not.toHaveBeenCalled();
  });
});

describe('Crow', () => {
  it.each([
    [400, 'Invalid Crow password!'],
    [401, 'Invalid Crow password!'],
    [0, 'Failed to connect to the server, or no network connection. Try again later.'],
    [503, 'Something went wrong'],
  ])('says after a refusal with %i: %s', async (status, text) => {
    sdk.authCrow.mockRejectedValue(refused(status, {}));
    const view = await open(CrowAuthComponent);
    await click(view, 'ion-button', 'Yes');
    await fill(view, 'secret');
    await submit(view);
    expect([told().toasts, user.crowPassword]).toEqual([[text], '<old>']);
  });

  it.each([
    ['This password is too common.', 'The password is too common.'],
    ['This password is entirely numeric.', 'The password must be at least 7 characters long'],
    ['This password is too short. It must contain at least 7 characters.', 'The password must be at least 7 characters long'],
    ['Enter a valid email address.', 'valid e-mail'],
    ['A user is already registered with this e-mail address.', 'User is already registered.'],
    ['Maintenance', 'Something went wrong'],
  ])('explains why it registers nobody: %s', async (word, text) => {
    sdk.regist.mockRejectedValue(refused(400, { field: [word] }));
    const view = await open(CrowAuthComponent);
    await click(view, 'ion-button', 'No');
    await fill(view, 'secret', 'secret');
    await submit(view);
    expect(told().toasts).toEqual([expect.stringContaining(text)]);
    expect(sdk.authCrow).not.toHaveBeenCalled();
  });
});

describe('a new password that works, though nobody heard of it at first', () => {
  const lost = refused(0, {});

  it('opens the Crow account, when the next try hears that there is one already', async () => {
    sdk.regist.mockRejectedValueOnce(lost).mockRejectedValue(refused(400, { email: ['A user is already registered with this e-mail address.'] }));
    sdk.authCrow.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost).mockResolvedValue({ access_token: 'token' });
    const view = await open(CrowAuthComponent);
    await click(view, 'ion-button', 'No');
    await fill(view, 'secret', 'secret');
    await submit(view);
    expect([told().toasts, dismiss.mock.calls]).toEqual([[expect.stringContaining('Failed to connect')], []]);
    await submit(view);
    expect(dismiss).toHaveBeenCalledExactlyOnceWith({ updatedUser: user, token: 'token' });
  });

  it('is kept by the hub’s cloud, when the next try hears that the codes are used up', async () => {
    sdk.getAccountByEmailOrPhone.mockResolvedValue({ confirmed: true });
    sdk.resetPasswordConfirmAjax.mockRejectedValueOnce(lost).mockRejectedValue(refused(400, { message: 'bad or discarded token' }));
    sdk.authAjax.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost).mockResolvedValue({ sessionToken: 'S', refreshToken: 'R', userId: 'U' });
    const view = await open(AjaxAuthComponent);
    await click(view, 'ion-button', 'Forgot password');
    await fill(view, '', '123456', 'secret', 'secret');
    await submit(view);
    await submit(view);
    expect(told().toasts.slice(1)).toEqual([expect.stringContaining('Failed to connect'), expect.stringContaining('Password changed successfully')]);
    expect(view.textContent).toContain('Please enter your Ajax password');
  });
});

describe('hub', () => {
  it.each([
    ['a confirmed account', () => Promise.resolve({ confirmed: true }), 'Please enter your Ajax password'],
    ['one that awaits its codes', () => Promise.resolve({}), 'two activation codes'],
    ['none', () => Promise.reject(refused(404, { message: 'Account not found' })), 'account not found'],
    ['no answer', () => Promise.reject(refused(0, {})), 'Retry'],
  ])('shows for %s what to do', async (_, answer, text) => {
    sdk.getAccountByEmailOrPhone.mockImplementation(answer);
    expect((await open(AjaxAuthComponent)).textContent).toContain(text);
  });

  it('registers nobody with an empty password when new codes are wanted', async () => {
    const view = await open(AjaxAuthComponent);
    await click(view, 'ion-button', 'Send again');
    expect(view.textContent).toContain('Confirm Ajax password');
    expect(sdk.createUserAjax).not.toHaveBeenCalled();
  });

  it('asks for the codes of a changed phone number, and changes it again for new ones', async () => {
    user.ajaxPassword = '#old';
    const view = await open(AjaxAuthComponent, { ajaxUID: 'A1', aToken: 'token' });
    told().typed.push({ phoneNumber: '+4790000002' });
    await click(view, 'ion-button', 'Send again');
    expect(sdk.changeUserPhone.mock.calls).toEqual([[{ token: 'token', body: { userId: 'A1', ajaxPwHash: '#old', newPhone: '+4790000002' } }]]);
    await fill(view, '111111', '222222');
    await submit(view);
    expect(sdk.contactInfoConfirmAjax.mock.calls).toEqual([
      [{ token: 'token', body: { email: user.email, phoneToken: '111111', emailToken: '222222', userId: 'A1' } }],
    ]);
    expect(dismiss).toHaveBeenCalledExactlyOnceWith('SUCCESS_PHONE_CONFIRM');
    expect([sdk.getAccountByEmailOrPhone, sdk.createUserAjax].map(mock => mock.mock.calls.length)).toEqual([0, 0]);
  });
});
