import { expect, it } from 'vitest';

import { normalizeFilter } from './filter';
import { peopleShown } from './peopleShown';

const members = ['a 7 1', 'b 7 1', 'c 8 1', 'd 9 2', 'e'].map((line) => {
  const [id = '', groupId = '', teamId = ''] = line.split(' ');
  return { id, phone: `139${id}`, groupId, teamId };
});
const [, , , , alone] = members;

it.each([
  [{ scope: 'all', selectedCreators: ['139d'] }, members[0], null],
  [{ scope: 'self', selectedCreators: ['139d'] }, members[0], ['a']],
  [{ scope: 'group', selectedGroupIds: ['9'] }, members[0], ['a', 'b']],
  [{ scope: 'group' }, alone, ['e']],
  [{ scope: 'team' }, members[0], null],
  [{ scope: 'team', selectedCreators: ['139d'], selectedGroupIds: ['8'] }, members[0], ['139d', 'd']],
  [{ selectedCreators: ['139d'] }, members[0], ['139d', 'd']],
  [{ scope: 'team_view' }, members[0], ['a', 'b', 'c']],
  [{ scope: 'team_view', selectedTeamIds: ['2'] }, members[0], ['d']],
  [{ scope: 'group_view' }, members[0], null],
  [{ scope: 'group_view', selectedGroupIds: ['8'] }, members[0], ['c']],
])('%o shows %o the records of %o', (choice, me, shown) => {
  const people = peopleShown(normalizeFilter(choice), me!, members);
  expect(people && [...people].filter((id, at, all) => all.indexOf(id) === at).sort()).toEqual(
    shown && [...shown].sort(),
  );
});
