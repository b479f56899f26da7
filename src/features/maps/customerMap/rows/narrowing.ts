import { SEARCHED } from '@/records/base/customerFields';
import { type Fields, lookUp } from '@/records/base/fields';
import { holdsNumber } from '@/records/base/phoneSearch';
import type { CustomerListFilter } from '@/records/customers';
import { regionTest } from '@/records/vocabulary/regionFilter';

import { textOf } from '../../fields';
import type { MemberGroups } from '../../scope/directory';
import type { ScopeSelection } from '../../scope/selection';
import type { MapViewer } from '../../scope/viewer';
import { groupOf, ownerOf, pickAddress } from './pickers';

/** A row must pass the tests of all filters to be on the map. */
type Test = (row: Fields) => boolean;

const ANY: Test = () => true;

/** Returns the test for the customer list's filter, which also applies to the map. */
export function listFilterTest({ status, businessType, route, keyword }: Partial<CustomerListFilter>): Test {
  const tests: Test[] = [];
  if (status && status !== '全部状态') tests.push((row) => row.status === status);
  if (businessType && businessType !== '全部类型') {
    tests.push((row) => textOf(row, 'business_type', 'businessType') === businessType);
  }
  if (route && route !== '全部地区') {
    const isThere = regionTest(route);
    tests.push((row) => isThere({ route: row.route, address: pickAddress(row) }));
  }
  if (keyword) {
    const wanted = keyword.toLowerCase();
    tests.push(
      (row) =>
        SEARCHED.map.some((field) => textOf(row, field).toLowerCase().includes(wanted)) ||
        textOf(row, 'phone').includes(wanted) ||
        holdsNumber(row.phone, wanted),
    );
  }
  return (row) => tests.every((test) => test(row));
}

const teamIdOf = (row: Fields) => textOf(row, 'teamId', 'team_id');
const isOwnedBy = (row: Fields, viewer: MapViewer) => viewer.id !== '' && ownerOf(row) === viewer.id;

/** Returns the test for the scope chosen by the user. Without selected groups or teams, all rows pass. */
export function scopeTest(
  { scope, groupIds, teamIds }: ScopeSelection,
  viewer: MapViewer,
  members: MemberGroups,
): Test {
  const ownersGroup = (row: Fields) => lookUp(members, ownerOf(row)) ?? '';
  if (scope === 'mygroup' && viewer.groupId) {
    return (row) =>
      [groupOf(row), ownersGroup(row)].includes(viewer.groupId) || (!groupOf(row) && isOwnedBy(row, viewer));
  }
  if ((scope === 'group' || scope === 'own_group') && groupIds.length > 0) {
    return (row) => groupIds.includes(groupOf(row) || ownersGroup(row));
  }
  return scope === 'team' && teamIds.length > 0 ? (row) => teamIds.includes(teamIdOf(row)) : ANY;
}

/** Returns the test for the cap in the backend's settings, which also applies to administrators. */
export function capTest(cap: string, viewer: MapViewer, members: MemberGroups): Test {
  if (cap === 'all') return ANY;
  if (cap !== 'own_group') {
    if (!viewer.teamId) return ANY;
    return (row) => (teamIdOf(row) ? teamIdOf(row) === viewer.teamId : isOwnedBy(row, viewer));
  }
  if (!viewer.groupId) return ANY;
  return (row) => {
    if (groupOf(row) === viewer.groupId) return true;
    const ownersGroup = lookUp(members, ownerOf(row));
    return ownersGroup ? ownersGroup === viewer.groupId : !groupOf(row) && isOwnedBy(row, viewer);
  };
}
