import { describe, expect, it } from 'vitest';

import type { Fields } from '@/records/base/fields';

import type { CreatorFilter } from './filter';
import { shownPeople } from './testing';
import type { Viewer } from './viewer';

const [ME, MATE, OTHER_GROUP, OTHER_TEAM] = ['13900000001', '13900000002', '13900000003', '13900000004'];
const me: Viewer = { isNetwork: true, role: 'user', id: ME, groupId: 'g1', teamId: 't1', name: '王磊' };
const members = {
  names: { [ME]: '王磊', [MATE]: '李娜', [OTHER_GROUP]: '王磊', [OTHER_TEAM]: '孙涛' },
  groups: { [ME]: 'g1', [MATE]: 'g1', [OTHER_GROUP]: 'g2', [OTHER_TEAM]: 'g3' },
  teams: { [ME]: 't1', [MATE]: 't1', [OTHER_GROUP]: 't1', [OTHER_TEAM]: 't2' },
};
const shownTo = (choice: Partial<CreatorFilter>, user: Partial<Viewer> = {}) =>
  shownPeople(choice, { ...me, ...user }, members);
const keysOf = (records: Readonly<Record<string, Fields>>, test: (record: Fields) => boolean) =>
  Object.keys(records)
    .filter((key) => test(records[key]!))
    .join('');

describe('in the network edition', () => {
  const owned = {
    a: { ownerUserId: ME },
    // Owned by a colleague, though created by somebody else and stored with another group.
    b: { owner_user_id: MATE, created_by: '王磊', group_id: 'g2' },
    c: { ownerUserId: OTHER_GROUP },
    d: { ownerUserId: OTHER_TEAM },
    // One belongs to a group, the other to a person unknown to the phone.
    e: { groupId: 'g1', teamId: 't1', created_by: ME },
    f: { ownerUserId: '13900000009', groupId: 'g2', teamId: 't1' },
    // This customer is not on the backend yet.
    g: { id: 'pending_1', created_by: '李娜' },
  };
  const made = {
    A: { created_by_id: ME, created_by: '王磊' },
    B: { userId: MATE, uploaderName: '王磊' },
    C: { created_by: OTHER_GROUP, created_by_name: '王磊' },
    D: { created_by: '孙涛' },
    E: {},
  };
  it.each<[Partial<CreatorFilter>, string, string, Partial<Viewer>?]>([
    [{ scope: 'all', selectedCreators: [MATE] }, 'abcdefg', 'ABCDE'],
    [{ scope: 'self', selectedCreators: [MATE] }, 'ag', 'AE'],
    [{ scope: 'group', selectedGroupIds: ['g3'] }, 'abeg', 'ABE'],
    [{ scope: 'group' }, 'ag', 'AE', { groupId: '', teamId: '' }],
    // The user has moved to another group, which the list of members doesn't contain yet.
    [{ scope: 'group' }, 'acfg', 'ACE', { groupId: 'g2' }],
    [{ scope: 'team' }, 'abcdefg', 'ABCDE'],
    [{ scope: 'team', selectedCreators: [MATE] }, 'b', 'B'],
    [{ scope: 'team', selectedCreators: ['王磊'] }, 'ag', 'AE'],
    [{ scope: 'team_view' }, 'abcefg', 'ABCE'],
    [{ scope: 'team_view', selectedTeamIds: ['t2'] }, 'd', 'D'],
    [{ scope: 'group_view' }, 'abcdefg', 'ABCDE'],
    [{ scope: 'group_view', selectedGroupIds: ['g2'] }, 'cf', 'C'],
  ])('the filter %o shows the customers %s and the visits %s', (choice, customers, visits, user) => {
    const shown = shownTo(choice, user);
    expect(keysOf(owned, shown.isOwnerShown)).toBe(customers);
    expect(keysOf(made, shown.isCreatorShown)).toBe(visits);
  });

  it('matches people by phone number even if their id differs', () => {
    const numbered = { names: { 7: '李娜' }, phones: { 7: MATE }, groups: {}, teams: {} };
    const shown = shownPeople({ scope: 'team', selectedCreators: [MATE] }, me, numbered);
    expect([7, 8].map((ownerUserId) => shown.isOwnerShown({ ownerUserId }))).toEqual([true, false]);
  });

  it('assigns a visit without a creator to the owner of its customer', () => {
    const shown = shownTo({ scope: 'self' });
    expect([owned.a, owned.b].map((customer) => shown.isCreatorShown({}, customer))).toEqual([true, false]);
    expect(shown.isCreatorShown({ created_by_id: ME }, owned.b)).toBe(true);
  });
});

it('matches people by name only in the offline edition', () => {
  const user = { isNetwork: false, id: '王磊', groupId: '', teamId: '' };
  const records = {
    a: { id: 'local_1', created_by: ' 李娜 ' },
    b: { userId: ME },
    c: { created_by: '王磊' },
  };
  const of = (...selectedCreators: string[]) =>
    keysOf(records, shownTo({ selectedCreators }, user).isOwnerShown);
  expect([of(), of('李娜'), of('王磊')]).toEqual(['abc', 'a', 'bc']);
});
