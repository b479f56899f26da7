import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import { filterOperations } from './changes';
import {
  type CreatorFilter,
  defaultScopeForRole,
  emptyFilter,
  isFromOtherEdition,
  normalizeFilter,
  readCreatorFilter,
} from './filter';

const KEY = 'filter_creator_global';

it.each([
  ['{"selectedCreators"', {}],
  ['{"selectedCreators":"王磊"}', {}],
  ['{"selectedCreator":"王磊","scope":""}', { selectedCreator: '王磊', selectedCreators: ['王磊'] }],
  [
    '{"selectedGroupIds":["","g2","g1"],"selectedTeamIds":["t"],"scope":"team"}',
    { selectedGroupId: 'g2', selectedGroupIds: ['g2', 'g1'], selectedTeamIds: ['t'], scope: 'team' },
  ],
])('fills in missing or invalid parts of the stored filter %s', async (text, expected) => {
  storedEntries.set(KEY, text);
  expect(await readCreatorFilter()).toEqual({ ...emptyFilter(), ...expected });
});

it.each([
  [{ userRole: 'admin' }, 'all'],
  [{ userRole: 'user', currentUser: '{"group_id":null}' }, 'self'],
  [{ userRole: 'user', currentUser: 'null' }, 'self'],
  [{ userRole: 'user', currentUser: '{"groupId":"g"}' }, 'group'],
  [{ currentUser: '', userInfo: '{}' }, 'self'],
  [{ currentUser: '{', userInfo: '{}' }, 'group'],
  [{}, 'group'],
])('with %o stored, the default scope is %s', async (entries, scope) => {
  for (const [key, text] of Object.entries(entries)) storedEntries.set(key, text);
  expect(await defaultScopeForRole()).toBe(scope);
});

it.each([
  ['offline', '13900000005', '王磊', true],
  ['offline', '13900000005', '13900000005', false],
  ['offline', '王磊', '', false],
  ['offline', null, '', false],
  ['network', '张三', '王磊', true],
  ['network', '13900000006', '王磊', false],
])(
  'in the %s edition, the selection %s of user %s comes from the other edition: %s',
  (edition, selectedCreator, name, expected) => {
    const filter = normalizeFilter({ selectedCreator });
    expect(isFromOtherEdition(filter, { isNetwork: edition === 'network', name })).toBe(expected);
  },
);

it('applies each selection change to the current filter', () => {
  let filter = emptyFilter();
  let changes = 0;
  const apply = (change: (before: CreatorFilter) => CreatorFilter) => {
    filter = change(filter);
    changes++;
  };
  const operations = filterOperations(apply, [{ id: 'a' }, { id: 'b' }]);

  operations.onSelectScope('team');
  operations.onToggleCreator('b');
  operations.onToggleCreator('a');
  operations.onToggleCreator('b');
  expect(filter).toMatchObject({ scope: 'team', selectedCreator: 'a', selectedCreators: ['a'] });
  operations.onSelectAllCreators();
  operations.onToggleGroup('g');
  operations.onToggleTeam('t');
  expect(filter).toMatchObject({
    selectedCreators: ['a', 'b'],
    selectedGroupId: 'g',
    selectedTeamIds: ['t'],
  });

  changes = 0;
  operations.onReset();
  expect(changes).toBe(1);
  expect(filter).toEqual({
    ...emptyFilter(),
    selectedGroupId: 'g',
    selectedGroupIds: ['g'],
    selectedTeamIds: ['t'],
  });
  operations.onSelectScope('all');
  operations.onSelectScope('all');
  operations.onClearGroups();
  operations.onClearTeams();
  expect(filter).toEqual(emptyFilter());
});
