import { ValidationPatterns } from './validation-patterns.ts';

it.each<[keyof typeof ValidationPatterns, accepted: string[], refused: string[]]>([
  [
    'email',
    ['anna@example.com', "o'neill+home@mail.example.co.uk", 'åse@blåbær.no'],
    ['', 'anna', 'anna@example', 'anna@example.', 'a b@example.com', 'anna@@example.com', '<b>@example.com', 'a@x.no, b@x.no'],
  ],
  ['phone', ['+4791234567', '+36301234567'], ['91234567', '+47 912 34 567', '+0791234567', '004791234567', '+47']],
  ['password', ['Demo1234', 'Ab3defg', 'Åpen sesam 1', 'Qz7pLm4k'], ['Ab3def', 'demo1234', 'DEMO1234', 'Demodemo']],
  ['mac', ['00:1D:94:06:1a:01', '001D94061A01'], ['00:1D:94:06:1A', '00:1D:94:06:1A:0G', '00:1D:94:06:1A:01:02']],
  ['userCode', ['0', '123456'], ['', '12a4', ' 1234']],
  ['userCode4', ['0000'], ['123', '12345']],
  ['accessCode', ['1234', '123456'], ['123', '1234567', '12 34']],
])('%s', (name, accepted, refused) => {
  expect(accepted.filter(text => !ValidationPatterns[name].test(text))).toEqual([]);
  expect(refused.filter(text => ValidationPatterns[name].test(text))).toEqual([]);
});
