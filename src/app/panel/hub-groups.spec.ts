import { allowedGroups, allowGroups } from './hub-groups.ts';

it('a group counts only with both rights; chosen ones get them, also when they are new', () => {
  const before = [
    { groupId: '1', groupPermissions: ['ARM', 'DISARM'], since: 2020 },
    { groupId: '2', groupPermissions: ['ARM'] },
  ];
  expect(allowedGroups(before)).toEqual(['1']);
  const after = allowGroups(before, ['2', '3']);
  expect(allowedGroups(after)).toEqual(['2', '3']);
  expect(after[0]).toEqual({ groupId: '1', groupPermissions: [], since: 2020 });
});
