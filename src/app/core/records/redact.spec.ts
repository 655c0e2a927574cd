import { HttpFailure } from '#platform/network/http-request';
import { redact } from './redact.ts';

const SECRETS = ['Demo1234', '4711', 'eyJhbGciOi', 'kQ8x'];
const circular: Record<string, unknown> = { pin: '4711', name: 'Hall' };
circular['self'] = circular;

describe('redact', () => {
  it.each<[what: string, value: unknown, expected: unknown]>([
    ['members at any depth', { a: [{ password: 'Demo1234', b: { userToken: 'kQ8x', id: 7 } }] }, { a: [{ password: '***', b: { userToken: '***', id: 7 } }] }],
    ['words inside names', { remoteAccessPw: 'kQ8x', pin_1: 4711, userCodesTyco: ['4711'] }, { remoteAccessPw: '***', pin_1: '***', userCodesTyco: '***' }],
    [
      'codes, but not those that open nothing',
      { user_code: '4711', masterUserCode: '4711', versionCode: '300', errorCode: 12, eventCode: 570, code: 'auth/wrong' },
      { user_code: '***', masterUserCode: '***', versionCode: '300', errorCode: 12, eventCode: 570, code: 'auth/wrong' },
    ],
    [
      'names that only look like it',
      { pinned: true, opinion: 'good', shipping: 1, spinner: 'on' },
      { pinned: true, opinion: 'good', shipping: 1, spinner: 'on' },
    ],
    ['missing secrets, which help to find a fault', { token: '', password: null, hasToken: false }, { token: '', password: null, hasToken: false }],
    ['requests', { id: 1, headers: { 'X-Session': 'kQ8x' }, http: {}, params: { a: 'kQ8x' } }, { id: 1 }],
    ['JSON in a text', 'Refused: {"data":"{\\"passwd\\":\\"Demo1234\\"}","ok":1}!', 'Refused: {"data":"{\\"passwd\\":\\"***\\"}","ok":1}!'],
    ['JSON that was cut off', '{"id":3,"data":"{\\"pin\\":\\"4711\\",\\"a\\":1', '{"id":3,"data":"{\\"pin\\":\\"***\\",\\"a\\":1'],
    ['a cut secret', 'Sent {"apiKey":"kQ8x', 'Sent {"apiKey":"***"'],
    ['forms', 'grant_type=password&username=anna&password=Demo1234', 'grant_type=password&username=anna&password=***'],
    ['authorizations', 'Authorization was Bearer eyJhbGciOi.x-y, refused', 'Authorization was Bearer ***, refused'],
    ['addresses', 'GET https://a.example.com/x/y?code=4711&b=1 failed', 'GET https://a.example.com/x/y failed'],
    ['circles', circular, { pin: '***', name: 'Hall', self: '[circular]' }],
    [
      'failures',
      Object.assign(new HttpFailure('Refused with 400', 400, { new_password: 'Demo1234', detail: 'short' }), { config: 'kQ8x', url: 'kQ8x' }),
      { name: 'HttpFailure', message: 'Refused with 400', status: 400, error: { new_password: '***', detail: 'short' } },
    ],
  ])('hides %s', (_, value, expected) => {
    const copy = redact(value);
    expect(copy).toEqual(expected);
    for (const secret of SECRETS) expect(JSON.stringify(copy)).not.toContain(secret);
  });

  it('leaves the original as it is', () => {
    const record = { password: 'Demo1234', list: [{ pin: 1 }] };
    redact(record);
    expect(record).toEqual({ password: 'Demo1234', list: [{ pin: 1 }] });
  });
});
