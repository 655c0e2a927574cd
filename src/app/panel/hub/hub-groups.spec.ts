import { allowedGroups, allowGroups } from './hub-groups.ts';

it('a group counts only with both rights; touched ones get or lose them, also when they are new, and the others stay', () => {
  const now = [
    { groupId: '1', groupPermissions: ['ARM', 'DISARM'], since: 2020 },
    { groupId: '2', groupPermissions: ['ARM'] },
    { groupId: '3', groupPermissions: [] }, // taken away by another phone meanwhile
  ];
  expect(allowedGroups(now)).toEqual(['1']);
  expect(allowGroups(now, ['1', '3'], ['3', '4'])).toEqual([
    { ...now[0], groupPermissions: [] },
    now[1],
    now[2],
    { groupId: '4', groupPermissions: ['ARM', 'DISARM'] },
  ]);
});
