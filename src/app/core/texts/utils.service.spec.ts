import { UtilsService } from './utils.service.ts';

const utils = new UtilsService();
const named = (...names: string[]) => names.map(name => ({ name }));

it.each<[string, result: unknown, expected: unknown]>([
  ['accents and letter case when sorting', utils.sortResultsByName(named('Ödön', 'Oliver', 'anna')), named('anna', 'Ödön', 'Oliver')],
  [
    'numbers, the greatest first',
    utils.sortResultsByAnyNumber([{ index: 2 }, { index: 10 }, { index: 9 }], 'index'),
    [{ index: 10 }, { index: 9 }, { index: 2 }],
  ],
  ['numbers upwards', utils.sortResultsByAnyNumber([{ index: 10 }, { index: 9 }], 'index', true), [{ index: 9 }, { index: 10 }]],
  ['a part of a name', utils.filterResultByText(named('Front door', 'Hall'), 'DOOR'), named('Front door')],
  ['an empty search', utils.filterResultByText([...named('Hall'), { name: null }], ''), named('Hall')],
  ['a MAC in pairs', utils.mac('001a2bc', 'colon'), '00:1A:2B:C'],
  ['a MAC without colons', utils.mac('A1:b2', 'simple'), 'A1b2'],
  ['all beginnings', utils.getAllSubstrings('TYco'), ['t', 'ty', 'tyc', 'tyco']],
  ['beginnings of nothing', utils.getAllSubstrings(''), []],
])('knows %s', (_, result, expected) => expect(result).toEqual(expected));

it.each([
  [-60, 1],
  [-330, 5.5],
  [0, 0],
  [210, -3.5],
])('takes a difference of %s minutes as %s hours', (minutes, hours) => {
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(minutes);
  expect(utils.getUserLocalTimezoneInNumber()).toBe(hours);
});
