import { describe, expect, it } from 'vitest';

import { eventually } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { filterOperations } from './changes';
import {
  type CreatorFilter,
  defaultScopeForRole,
  emptyFilter,
  isFromNetwork,
  readCreatorFilter,
} from './filter';
import { FilterState } from './FilterState';

const KEY = 'filter_creator_global';
const stored = () => JSON.parse(storedEntries.get(KEY) ?? 'null') as CreatorFilter | null;

it.each([
  ['{"selectedCreators"', {}],
  ['{"selectedCreators":"王磊"}', {}],
  ['{"selectedCreator":"王磊","scope":""}', { selectedCreator: '王磊', selectedCreators: ['王磊'] }],
  [
    '{"selectedGroupIds":["","g2","g1"],"selectedTeamIds":["t"],"scope":"team"}',
    { selectedGroupId: 'g2', selectedGroupIds: ['g2', 'g1'], selectedTeamIds: ['t'], scope: 'team' },
  ],
])('reads %s as a whole filter', async (text, expected) => {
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
])('with %o stored, begins with the scope %s', async (entries, scope) => {
  for (const [key, text] of Object.entries(entries)) storedEntries.set(key, text);
  expect(await defaultScopeForRole()).toBe(scope);
});

it.each([
  ['13900000005', '王磊', true],
  ['13900000005', '13900000005', false],
  ['王磊', '', false],
  [null, '', false],
])('tells that %s is no choice of the phone of %s: %s', (selectedCreator, displayId, expected) => {
  expect(isFromNetwork({ ...emptyFilter(), selectedCreator }, displayId)).toBe(expected);
});

describe('the filter of a page', () => {
  it('is not set back by a load that began before a change', async () => {
    const state = new FilterState();
    const load = state.reload();
    const change = state.update({ ...emptyFilter(), scope: 'all' });
    await Promise.all([load, change]);
    expect(state.current()).toMatchObject({ isLoaded: true, filter: { scope: 'all' } });
    expect((await new FilterState().reload()).scope).toBe('all');
  });

  it('keeps a change that cannot be stored', async () => {
    const state = new FilterState();
    keyValueFaults.fail = (operation) => operation === 'set';
    await state.update({ ...emptyFilter(), scope: 'self' });
    expect(state.current().filter.scope).toBe('self');
  });

  it('begins anew for somebody who has left their group meanwhile', async () => {
    storedEntries.set('currentUser', '{"group_id":"g"}');
    const state = new FilterState();
    expect((await state.reload()).scope).toBe('group');
    storedEntries.set('currentUser', '{"group_id":null}');
    state.refuseScope(['self', 'team']);
    await eventually(() => expect(state.current().filter.scope).toBe('self'));
    expect(stored()).toBeNull();
  });

  it('gives up a stored scope for all, and its own for itself', async () => {
    storedEntries.set('userRole', 'admin');
    const state = new FilterState();
    await state.reload();
    expect(state.refuseScope()).toBeNull();
    expect(state.current().filter.scope).toBeNull();
    expect(stored()).toBeNull();

    await state.update({ ...emptyFilter(), scope: 'all' });
    expect(state.refuseScope()).toMatchObject({ scope: null });
    expect((await readCreatorFilter()).scope).toBeNull();
  });
});

it('changes what is picked, each time from the present filter', () => {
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
