import { expect, it } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { allowedMapScopesFor } from './levels';
import { storedScopeSelection } from './selection';

it.each([
  [{ role: 'user', viewScope: 'self' }, 'own_group', 'mygroup group'],
  [{ role: 'user', viewScope: 'self' }, 'team', 'mygroup group team'],
  [{ role: 'user', viewScope: 'team' }, 'own_group', 'mygroup group team'],
  [{ role: 'team_admin', viewScope: 'all' }, 'own_group', 'mygroup group team'],
  [{ role: 'admin' }, 'own_group', 'mygroup group team all'],
  [{}, undefined, 'mygroup group team all'],
])('user %o with the maximum scope %s may choose %s', (user, cap, scopes) =>
  expect(allowedMapScopesFor(user, cap).join(' ')).toBe(scopes),
);

it.each([
  ['{"scope":"groupUser","groupId":7}', { scope: 'mygroup', groupIds: ['7'], teamIds: [] }],
  ['{"scope":"team","teamIds":["a",""],"teamId":"b"}', { scope: 'team', groupIds: [], teamIds: ['a'] }],
  ['{"scope":"moon"}', { scope: 'all', groupIds: [], teamIds: [] }],
  ['{"scope":', null],
])('reads the stored selection %s', async (stored, selection) => {
  await keyValue.set('a_map', stored);
  expect(await storedScopeSelection('a_map').read()).toEqual(selection);
});
